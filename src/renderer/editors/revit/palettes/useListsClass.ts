import { useRevit } from '../editorContext';

/**
 * Returns the class name of rows that move when Revit's lists of views and levels arrive. The rows are hidden
 * until then, but for two seconds at most, because the plan alone already names the stories.
 */
export function useListsClass(): string | false {
  const isLoaded = useRevit((state) => state.catalogLoaded);
  return !isLoaded && 'animate-fade-in [animation-delay:2s] [animation-fill-mode:backwards]';
}
