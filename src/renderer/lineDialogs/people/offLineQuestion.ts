import { firstName, possessive } from '#shared/values/words.ts'
import type { ConfirmOptions } from '#ui/dialogs/useConfirm.ts'

import type { LineWithout } from './whoStays.ts'

interface OffLine extends LineWithout {
  name: string | null
  isMe: boolean
  /** It is the person's own direct line. */
  isOwner?: boolean
  /** Left out where the page names it. */
  line?: string
}

/** What becomes of the texts and voicemails that came in. `computer` is one of those who leave. */
export function lostKeyText({ keyStays }: Pick<LineWithout, 'keyStays'>, line: string, who: string, computer: string) {
  if (keyStays) return null
  return keyStays === null
    ? `Kivo couldn’t check whether anybody else can open the texts and voicemails that came in on ${line}.`
    : `Without ${who}, nobody can open the texts and voicemails that came in on ${line}, or see who has booked there. To keep this, first open Kivo on ${computer} and on that of somebody else on the line.`
}

/** Asked before somebody is taken off a line. Null where nothing is lost with them. */
export function offLineQuestion({ name, isMe, isOwner, line = 'this line', ...left }: OffLine): ConfirmOptions | null {
  const full = name?.trim() || 'This person'
  const first = firstName(name) ?? 'this person'
  const { stays } = left
  const losses = [
    isOwner &&
      `This is ${full}’s direct line. Without ${first} it becomes a shared line, and the share card goes back to your practice colour. Clients who saved it still reach this number.`,
    stays === 'nobody' &&
      `Nobody else is on ${line}, so it then rings nobody, calls go to voicemail, and open secure chats end.`,
    stays === 'silent' && `Nobody else on ${line} has a device that rings now, so its calls may then reach nobody.`,
    lostKeyText(left, line, isMe ? 'you' : first, isMe ? 'your computer' : `${possessive(first)} computer`),
    // Whoever runs the practice goes on looking after a line that nobody is on.
    isMe &&
      stays !== 'nobody' &&
      `Clients who wait for an answer on ${line} leave your Today, and its new calls and texts are no longer announced to you.`,
  ].filter((text) => !!text)
  if (losses.length === 0) return null
  return {
    title: isMe ? `Leave ${line}?` : `Take ${first} off ${line}?`,
    text: losses.join(' '),
    confirmLabel: isMe ? 'Leave it' : `Take ${first} off`,
    cancelLabel: isMe ? 'Stay on it' : `Keep ${first}`,
  }
}
