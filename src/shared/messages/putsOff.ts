// Whether a text answers a client, or only promises that somebody will. It goes by the words that practices usually write, so it
// can be wrong either way. After a promise, the client stays on Today until the answer, a talk or "Done".

const BEGINS =
  /(?:(?<!you)'ll|\bill|(?<!\byou )\b(?:will|can)(?! you)|\b(?:going to|gonna|let me(?! know)|(?:i|we) (?:need|have) to)) (?:\w+ ){0,2}?/

/** "We'll text you a reminder" and "I'll let you know if anything changes" go with an answer. */
const FOLLOWS = [
  // The client hears more.
  /get back|be with you (?:soon|shortly|in)|in touch|reach out|contact you|(?<!(?:an?|the|your) )follow up|reply|respond|answer(?! (?:any|your))/,
  /let you know(?! if (?:any|some|i'm))|give you a (?:call|ring)|(?:send|get|give) you (?:some|a few) (?:times|dates|options)(?!:)/,
  /(?:call|ring|phone|text|message|write|email)(?! (?:you (?:an?|the|your|if|when it|directions)|an?|the|your|it|in your|me|us|that)\b)/,
  // A colleague hears of it.
  /let (?!you|me|us)(?:\w+ ){1,3}know|tell (?!you|me|us)|(?:talk|speak) (?:to|with) (?!you)|ask(?! (?:you|for|about)\b)/,
  /(?:pass|forward|run) (?:it|this|that|your)|make sure (?:that )?\w+ (?:sees|gets|knows|hears|calls)/,
  // Somebody looks first.
  /(?:double-)?check(?! (?:you )?in\b|\.\.\.|…)|look (?!forward|at your)|see (?:if|what|when|whether)|think|find /,
]

/** A colleague has heard of it. */
const TOLD = [
  /(?<!\byou )\b(?:told|messaged|texted|notified) (?!you|me|us)/,
  /\b(?:passed|forwarded) (?:it|this|that|your (?:message|question|request))\b|\bsent (?:this|your message) (?:on |over )?to (?!you)/,
  /\b(?:i|we)(?:'ve| have)?(?: (?:just|already|also))* let (?!you|me|us)(?:[\w.]+ ){1,3}know/,
]

const PROMISES = [
  // "If nobody picks up, we'll call you back" only says how things are done.
  new RegExp(
    String.raw`(?<!(?:^|[.?!]\s+)if\b[^.?!]*)${BEGINS.source}(?:${FOLLOWS.map(({ source }) => source).join('|')})`,
  ),
  /\bhave (?:[\w.]+ ){1,4}?(?:call|text) you\b|\band (?:let you know|get back)\b|\byou(?:'ll| will) hear\b/,
  /(?<!for )\b(?:calling|ringing|phoning) (?:you|now)\b|\bcan (?:you|we) (?:talk|speak)\b(?! (?:to|with|about))/,
  /(?<=^|[.!?]\s)call you\b|\btried (?:to (?:reach|call|ring) you|calling|your)/,
  /\bi'm (?:in (?:an? )?(?:meeting|session)|with (?:a|another) client)\b/,
  /\b(?:checking with|looking into|(?<!for )asking) (?!you)\w|\bgetting \w+ (?:right )?now\b/,
  /\basked (?!you|me|us)(?:\w+ ){1,3}to (?:call|text|email|write|contact|get|reach)\b/,
  // "I've sent the note to your school" is an answer.
  /\b(?:gave|given|left|sent) (?:(?!(?:you|me|us)\b)\w+ ){0,3}?(?:a message|(?<=left .*)a note|(?<!to )your (?:message|number))\b/,
  // "I told Dana you're running late" ends the exchange.
  new RegExp(
    String.raw`(?:${TOLD.map(({ source }) => source).join('|')})(?![^.?!]* you(?:'re| are| can't| won't| will| need)\b)`,
  ),
  /\bhas your (?:message|text|voicemail|note)\b|\bshould (?:be able to )?(?:call|text) you\b/,
]

/** "I'll call you tonight", "I tried to reach you", "I'll let Dana know", or "Sam is back on Monday and will find you a time". */
export function putsOff(body: string): boolean {
  const text = body.toLowerCase().replaceAll('’', "'")
  return PROMISES.some((promise) => promise.test(text))
}
