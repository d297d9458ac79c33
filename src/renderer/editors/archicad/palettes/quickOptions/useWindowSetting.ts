import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import { activeView } from '../../store/readers';
import { type SettingChoices, settingsChanged, type WindowSetting } from './windowSettings';

/** Returns a setting of Archicad's window. While `isOn`, it is read again whenever it may have changed. */
export function useWindowSetting(setting: WindowSetting, isOn: boolean) {
  const { src, store } = useArchicad();
  const viewId = useArchicadSelector((state) => activeView(state)?.id);
  const [known, setKnown] = useState<SettingChoices | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  /** Label of the last choice, until Archicad confirms it. */
  const [applied, setApplied] = useState<string | null>(null);
  const latest = useRef(0);

  async function load(): Promise<void> {
    const requestNumber = ++latest.current;
    const answer = await setting.load(src).catch(() => null);
    if (requestNumber !== latest.current) return;
    const isGood = answer && !answer.unread && (answer.choices.length > 0 || answer.current !== null);
    if (isGood) setApplied(null);
    setKnown((before) => (isGood || !before ? answer : before));
    setHasFailed(answer === null);
    const { live } = store.getState();
    if (setting.id === 'qo.archicadScale' && answer?.current && live?.activeWindow === 'FloorPlan') {
      store.getState().setWindowScale(Number(answer.current));
    }
  }
  const loadNow = useEffectEvent(load);

  const readWith = setting.isSlow ? null : viewId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: these values only trigger another read.
  useEffect(() => {
    if (isOn) void loadNow();
    return () => {
      latest.current++;
    };
  }, [isOn, readWith]);
  useEffect(() => (isOn ? settingsChanged.on(() => void loadNow()) : undefined), [isOn]);
  const readsOnReturn = isOn && !setting.isSlow;
  // The user may have changed the setting in Archicad, which doesn't report that.
  useEffect(() => {
    const read = () => readsOnReturn && void loadNow();
    window.addEventListener('focus', read);
    return () => window.removeEventListener('focus', read);
  }, [readsOnReturn]);

  return {
    known,
    hasFailed,
    applied,
    setApplied,
    readAgain() {
      setHasFailed(false);
      void load();
    },
  };
}
