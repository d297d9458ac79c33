import { Phrases } from '../Phrases';
import { type Ability, plainRequest, respond } from './ability';

const phrases = new Phrases('ask me', 'ask me <anything>');

/** Creates the ability that asks the user what to do and then does it. */
export function askUser(others: readonly Ability[]): Ability<true> {
  return {
    id: 'ask-me',
    icon: 'ListChecks',
    title: 'Ask me something',
    example: 'ask me something',
    understand: ({ text }) => (phrases.match(text) ? true : null),
    async carryOut(_, turn) {
      const choice = await turn.ask(
        'What should I do?',
        others.map(({ title }) => title),
      );
      return respond(others, plainRequest(choice), turn);
    },
  };
}
