// "Yes, 8:30" promises a call to whoever has asked for one.
import { isQuestion } from '#shared/messages/waiting.ts'

const ASKS_FOR_CALL = [
  /(?:^|[,.!?] )(?:just )?(?:call|phone|ring) me\b/i,
  /\b(?:please|pls) (?:just )?(?:call|phone|ring)\b/i,
  /\b(?:can|could|would|have|need|want|like) (?!i |to )(?:[\w.]+ ){1,5}(?:call|(?:phone|ring) me)\b/i,
  /\b(?:can|could|able to) (?:\w+ ){0,2}(?:talk|speak|call me)\b/i,
  /\b(?:need|want|like|love|hoping|free|available|possible|time|min|minutes?|moment) to (?:talk|speak)\b/i,
  /\b(?:give me|need|like|want|get|for|hop on) a (?:quick )?(?:call|ring)\b/i,
  /\b(?:schedule|set up|book) a (?:[\w-]+ ){0,4}call\b/i,
]

const OTHER_CALLS = [
  // "Don’t call me"
  /(?:n['’]t|\b(?:not|never|no need))(?: \w+){0,2} (?:call|talk|speak)\b/gi,
  // "Thanks for the call"
  /\bthank(?:s| you)(?: \w+){0,3} for (?:(?!you)\w+ ){1,5}(?:call|talk)\b/gi,
  // "Can I call you?", or "I have a call at 8"
  /\b(?:i|(?:i have|(?<!hop )on) a|video|zoom|work|conference|give you a|the|me to) call\b(?! back)/gi,
  // "Please call in my refill"
  /\bcall (?:in|off|the)\b/gi,
  // "I need to talk to my boss", or about something in the next session
  /\b(?:talk|speak) (?:(?:to|with) (?:my|him|her|them|the)|about (?:it|this|that)|next time)\b/gi,
  /\b(?:talk|speak) [^.?!]*\b(?:next week|when i|on \w+day|(?:in|at|during) (?:\w+ ){0,3}(?:session|appointment|visit))\b/gi,
]

const YES_AND_WHEN = new Set(
  `hi hey hello yes yeah yep sure thing ok okay of course absolutely definitely certainly will do no problem sounds good
  great perfect fine i can i'm free available please how how's what about does would be is it that that's let's have for
  me to you works work talk speak then at in around after before by between from until and but or not the this next now
  soon later any time anytime number best which today tomorrow tonight morning afternoon evening noon lunch monday
  tuesday wednesday thursday friday saturday sunday mon tue tues wed thu thurs fri sat sun o'clock am pm a p m min mins
  minutes an half hour hours`.split(/\s+/),
)

const NAME = /(?<=[\p{L},] )\p{Lu}\p{L}+/gu

function asksForCall(body: string): boolean {
  const rest = OTHER_CALLS.reduce((words, other) => words.replaceAll(other, ''), body)
  return ASKS_FOR_CALL.some((wish) => wish.test(rest))
}

/** "Sure", "8:30?" or "Hi Ana, yes, tomorrow after 3". What is to happen then was said before. */
function saysOnlyWhen(body: string): boolean {
  const words = body.replaceAll('’', "'").match(/[\p{L}']+/gu) ?? []
  const names = new Set(body.match(NAME))
  return words.every((word) => names.has(word) || YES_AND_WHEN.has(word.toLowerCase()))
}

/**
 * Which of the client's words, newest first, asked for the call that this answer only promises. They may have told more since,
 * or been asked when, and written "After 3".
 */
export async function callPromisedIn<Said extends { body_enc: Buffer }>(
  answer: string,
  readSaid: () => Iterable<Said>,
  open: (sealed: Buffer) => Promise<string | null>,
): Promise<Said | null> {
  if (!saysOnlyWhen(answer)) return null
  for (const one of readSaid()) {
    const words = (await open(one.body_enc)) ?? ''
    if (asksForCall(words)) return one
    if (/\bnever ?mind\b/i.test(words) || (isQuestion(words) && !saysOnlyWhen(words))) return null
  }
  return null
}
