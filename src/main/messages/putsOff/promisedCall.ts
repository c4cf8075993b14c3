// "Yes, 8:30" promises a call to whoever has asked for one.
const ASKS_FOR_CALL =
  /\b(?:please|can|could|would|need|want|like|time|minute|moment|give)\b[^.?!]*\b(?:call|talk|speak|(?:phone|ring) me|a ring)\b|(?:^|[,.!?] )(?:just )?call me\b/i

/** "Don’t call me", "Can I call you?", "I have a call at 8", "I need to talk to my boss", or what they want to say in a session. */
const OTHER_CALLS =
  /(?:n['’]t|\b(?:not|never|no need))(?: \w+){0,2} (?:call|talk|speak)\b|\b(?:i|have a|on a) call\b|\b(?:talk|speak) (?:(?:to|with) (?:my|him|her|them|the)|about (?:it|this|that)|next time|[^.?!]*\b(?:in|at|during) (?:\w+ ){0,3}(?:session|appointment|visit))\b/gi

const YES_AND_WHEN = new Set(
  `yes yeah yep sure thing ok okay of course absolutely definitely certainly will do no problem sounds good great perfect fine
  i can i'm free available please how about does would be is it that that's for me works work talk speak then at in around after
  before by between from until and or the this next now soon later any time anytime today tomorrow tonight morning afternoon
  evening noon lunch monday tuesday wednesday thursday friday saturday sunday mon tue tues wed thu thurs fri sat sun am pm a p m
  min mins minutes an half hour hours`.split(/\s+/),
)

export const asksForCall = (body: string): boolean => ASKS_FOR_CALL.test(body.replaceAll(OTHER_CALLS, ''))

/** "Sure", "8:30?" or "Yes, tomorrow after 3". What is to happen then was said before. */
export const saysOnlyWhen = (body: string): boolean =>
  (
    body
      .toLowerCase()
      .replaceAll('’', "'")
      .match(/[\p{L}']+/gu) ?? []
  ).every((word) => YES_AND_WHEN.has(word))
