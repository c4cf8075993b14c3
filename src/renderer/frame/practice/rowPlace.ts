import { placeText } from '#shared/values/placeText.ts'

/** Names a row's line, with its practice for people who work in several. */
export const rowPlace = (practice: string, line: string, multiPractice: boolean): string =>
  multiPractice ? placeText(practice, line) : line
