import type { AnchorHTMLAttributes, MouseEvent, ReactNode } from 'react';
import type { Components } from 'react-markdown';
import { openExternal } from '../../../app/files/openExternal';
import { openLinkIfFile } from '../../../app/tabs/documents';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { Code } from './Code';
import { LocalImage } from './LocalImage';
import { RemoteImage } from './RemoteImage';
import { isRelativeFileLink, linkTarget, resolveRelativeLink, withoutLine } from './relativeLinks';
import { useOpenFileOfRun } from './useOpenFileOfRun';

/**
 * Returns the target of a link or image, including paths, which only the click handler below reads. Returns
 * an empty string for targets that a browser could execute.
 */
export function safeAddress(written: string, attribute: string): string {
  const address = withoutLine(written);
  const scheme = /^([a-z][a-z\d+.-]+):/i.exec(address)?.[1]?.toLowerCase();
  if (!scheme || /^(https?|file|mailto)$/.test(scheme)) return address;
  return attribute === 'src' && /^data:image\//i.test(address) ? address : '';
}

/** Returns the components for the elements of a text whose relative targets start from `baseDir`. */
export function markdownElements(baseDir?: string): Components {
  const resolve = (target: string): string =>
    baseDir && isRelativeFileLink(target) ? resolveRelativeLink(baseDir, target) : linkTarget(target);

  return {
    a: ({ href = '', children, title }) => (
      <DocumentLink href={href} title={title} target={resolve(href)}>
        {children}
      </DocumentLink>
    ),
    // These begin at the side where their text begins. Their paragraphs and cells find their own direction.
    ul: ({ node, ...props }) => <ul dir="auto" {...props} />,
    ol: ({ node, ...props }) => <ol dir="auto" {...props} />,
    blockquote: ({ children }) => <blockquote dir="auto">{children}</blockquote>,
    table: ({ children }) => (
      <div dir="auto" className="markdown-table">
        <table>{children}</table>
      </div>
    ),
    pre: ({ children }) => children,
    code: ({ className, children }) => <Code className={className}>{children}</Code>,
    img: ({ src, alt }) => {
      if (typeof src !== 'string' || src === '') return alt;
      if (/^data:/i.test(src)) return <img src={src} alt={alt} />;
      return isHttpUrl(src) ? (
        <RemoteImage address={src} alt={alt} />
      ) : (
        <LocalImage path={resolve(src)} alt={alt} baseDir={baseDir} />
      );
    },
  };
}

interface DocumentLinkProps extends Pick<AnchorHTMLAttributes<HTMLAnchorElement>, 'href' | 'title'> {
  readonly target: string;
  readonly children: ReactNode;
}

function DocumentLink({ href, title, target, children }: DocumentLinkProps) {
  const openFileOfRun = useOpenFileOfRun();
  const open = (event: MouseEvent) => {
    event.preventDefault();
    openFileOfRun(target.replace(/#[^#/\\]*$/, ''), () => {
      if (target && !openLinkIfFile(target)) openExternal(target);
    });
  };
  return (
    <a dir="auto" href={href} title={title} onClick={open} onAuxClick={(event) => event.preventDefault()}>
      {children}
    </a>
  );
}
