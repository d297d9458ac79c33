import type { FeedbackTarget } from './FeedbackStore';

export interface FeedbackCategory {
  readonly key: string;
  readonly label: string;
}

const categories = (labels: Readonly<Record<string, string>>): readonly FeedbackCategory[] =>
  Object.entries({ ...labels, other: 'Other' }).map(([key, label]) => ({ key, label }));

const FEEDBACK_CATEGORIES = {
  badResponse: categories({
    incorrect: 'Incorrect or incomplete',
    wrong_model_change: 'Wrong model changes',
    ignored_instructions: "Didn't follow my instructions",
    off_track: 'Off track / wrong scope',
    lost_context: 'Lost project context',
    app_connection: 'Revit or Archicad connection issue',
    slow_or_stuck: 'Slow or got stuck',
  }),
  goodResponse: categories({
    accurate: 'Accurate result',
    correct_model_change: 'Correct model changes',
    followed_instructions: 'Followed my instructions',
    project_context: 'Understood my project',
    saved_time: 'Saved me time',
    clear_explanation: 'Clear explanation',
  }),
  viewer: categories({
    display_issue: 'Model looks wrong',
    missing_elements: 'Missing elements',
    unsupported_feature: 'Unsupported file or feature',
    navigation_issue: 'Navigation or selection issue',
    sync_issue: 'Changes not syncing',
    viewer_performance: 'Slow or crashes',
  }),
  app: categories({
    result_quality: 'Quality of results',
    speed: 'Speed',
    ease_of_use: 'Ease of use',
    connection: 'Revit and Archicad connection',
    model_viewers: 'Model viewers',
    missing_feature: 'Missing feature',
  }),
} as const;

export function feedbackCategoriesFor(target: FeedbackTarget | null): readonly FeedbackCategory[] {
  switch (target?.source) {
    case 'app':
      return FEEDBACK_CATEGORIES.app;
    case 'chat':
      return target.rating === 'good' ? FEEDBACK_CATEGORIES.goodResponse : FEEDBACK_CATEGORIES.badResponse;
    default:
      return FEEDBACK_CATEGORIES.viewer;
  }
}

/** Tells the user what is sent along with the feedback. */
export const FEEDBACK_NOTICES = {
  chat: 'Your feedback and this response go to the Dolva team to help improve Dolva.',
  viewer: 'Your feedback and the file’s name go to the Dolva team to help improve Dolva.',
  app: 'Your feedback goes to the Dolva team to help improve Dolva.',
} as const;
