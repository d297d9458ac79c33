import { useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { scrollSideways } from '../../../kit/scrollSideways';
import { ChatTab } from './ChatTab';

const FADE_PX = 20;

/**
 * The tabs of the chats. They become narrower if there is no room for all. If that isn't enough, they scroll
 * horizontally and fade out at an edge where there are more.
 */
export function ChatTabStrip({ projectId }: { readonly projectId: string }) {
  const tabs = useStore(ProjectsStore, (state) => state.chatTabs);
  const activeKey = useStore(ProjectsStore, (state) => state.activeTabKey);
  const strip = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls the newly active tab into view.
  useEffect(() => {
    const box = strip.current;
    if (!box || !list.current) return;
    const active = list.current.querySelector('[aria-selected=true]');
    const fade = () => {
      const beyond = box.scrollWidth - box.clientWidth - box.scrollLeft;
      box.style.setProperty('--before', `${Math.min(box.scrollLeft, FADE_PX)}px`);
      box.style.setProperty('--after', `${Math.min(beyond, FADE_PX)}px`);
    };
    // Also called when the panel becomes narrower, or a tab wider because of its title.
    const size = new ResizeObserver(() => {
      active?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      fade();
    });
    size.observe(box);
    for (const tab of list.current.children) size.observe(tab);
    box.addEventListener('scroll', fade, { passive: true });
    return () => {
      size.disconnect();
      box.removeEventListener('scroll', fade);
    };
  }, [activeKey, tabs]);

  return (
    <div
      ref={strip}
      className="min-w-0 flex-1 overflow-x-auto [mask-image:linear-gradient(to_right,transparent,black_var(--before),black_calc(100%-var(--after)),transparent)] [scrollbar-width:none]"
      style={{ scrollPaddingInline: FADE_PX }}
      onWheel={scrollSideways}
    >
      <div ref={list} role="tablist" aria-label="Chats" className="flex gap-0.5">
        {tabs.map((tab) => (
          <ChatTab
            key={tab.key}
            tab={tab}
            projectId={projectId}
            active={tab.key === activeKey}
            closable={tabs.length > 1 || tab.chatId !== null}
          />
        ))}
      </div>
    </div>
  );
}
