/*
 * Keeps the wording of Today in one object of fixed texts, apart from the offline text, which
 * takes a time, and the caught-up text, which is put together once on loading and names forms only
 * in practice scope.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

export const TODAY_COPY = {
  title: 'Today',
  loading: 'Getting your day',
  errorTitle: 'Your day didn’t load',
  errorText: 'Kivo couldn’t reach your calls and messages. Nothing is lost. Try again in a moment.',
  retry: 'Try again',
  offlineTitle: 'You’re offline',
  // The time is put in as it comes, so the caller words it first.
  offlineText: (time: string) => `Showing your day as of ${time}. It refreshes when you’re back online.`,
  incompleteTitle: 'Part of your day didn’t load',
  incompleteText: 'Someone who is waiting may be missing from this list.',
  todosFailed: 'Your practice’s to-dos didn’t load.',
  caughtUpTitle: 'All caught up.',
  caughtUpText: `${kivoConfig.practiceScope ? 'Calls, texts and forms' : 'Calls and texts'} are handled. Kivo will tap you when someone needs you.`,
  laterToday: 'Later today',
}
