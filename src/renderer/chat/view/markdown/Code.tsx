import type { ReactNode } from 'react';
import { CodeBlock } from './CodeBlock';
import { FileCard } from './FileCard';
import { parseOutputBlock } from './outputFiles';

export interface CodeProps {
  readonly className?: string;
  readonly children?: ReactNode;
}

/** Shows inline code, a block of code, or the files that the agent has created. */
export function Code({ className, children }: CodeProps) {
  const text = String(children ?? '').replace(/\n$/, '');
  const language = /language-([\w-]+)/.exec(className ?? '')?.[1];
  if (language === 'dolva-output') {
    const files = parseOutputBlock(text);
    if (files.length > 0) return files.map((file) => <FileCard key={file.path} {...file} />);
  }
  if (!language && !text.includes('\n')) return <code dir="ltr">{children}</code>;
  return <CodeBlock language={language} text={text} />;
}
