import { patternMatches } from '#renderer/formspec/answers/answerRules.ts'

addEventListener('message', ({ data }: MessageEvent<{ pattern: string; text: string }>) =>
  postMessage(patternMatches(data.pattern, data.text) === true),
)
postMessage('ready')
