import type { Dispatch } from 'react';
import { IntroFilm } from './film/IntroFilm';
import { markOnboardingCompleted } from './film/introFilmSetting';
import { LaunchHandoff } from './handoff/LaunchHandoff';
import { holdsFilm, type Launch, type LaunchEvent, playsFilm } from './launchStage';

export interface LaunchScenesProps {
  readonly launch: Launch;
  readonly tell: Dispatch<LaunchEvent>;
}

/** Film and animation between the sign-in and the start page. */
export function LaunchScenes({ launch, tell }: LaunchScenesProps) {
  return (
    <>
      {holdsFilm(launch) && (
        <IntroFilm
          start={playsFilm(launch)}
          onFinish={(reason) => {
            // A film that could not be played is offered again next time.
            if (reason !== 'unavailable') markOnboardingCompleted();
            tell({ kind: 'film-finished', reason });
          }}
        />
      )}
      {launch.stage === 'handoff' && (
        <LaunchHandoff
          fromFilm={launch.fromFilm}
          reducedMotion={launch.reducedMotion}
          onCovered={() => tell({ kind: 'covered' })}
          onLanded={() => tell({ kind: 'landed' })}
          onDone={() => tell({ kind: 'done' })}
        />
      )}
    </>
  );
}
