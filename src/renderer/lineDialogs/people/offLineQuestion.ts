import { firstName } from '#shared/values/words.ts'
import type { ConfirmOptions } from '#ui/dialogs/useConfirm.ts'

import type { WhoStays } from './whoStays.ts'

interface OffLine {
  name: string | null
  isMe: boolean
  stays: WhoStays
  /** It is the person's own direct line. */
  isOwner?: boolean
  /** Left out where the page names it. */
  line?: string
}

/** Asked before somebody is taken off a line. Null where nothing is lost with them. */
export function offLineQuestion({ name, isMe, stays, isOwner, line = 'this line' }: OffLine): ConfirmOptions | null {
  const full = name?.trim() || 'This person'
  const first = firstName(name) ?? 'this person'
  const losses = [
    isOwner &&
      `This is ${full}’s direct line. Without ${first} it becomes a shared line, and the share card goes back to your practice colour. Clients who saved it still reach this number.`,
    stays === 'nobody' && `Nobody else is on ${line}, so it then rings nobody, and calls go to voicemail.`,
    stays === 'silent' && `Nobody else on ${line} has a device that rings now, so its calls may then reach nobody.`,
    // Whoever runs the practice goes on looking after a line that nobody is on.
    isMe &&
      stays !== 'nobody' &&
      `Clients who wait for an answer on ${line} leave your Today, and its new calls and texts no longer reach you.`,
  ].filter((text) => !!text)
  if (losses.length === 0) return null
  return {
    title: isMe ? `Leave ${line}?` : `Take ${first} off ${line}?`,
    text: losses.join(' '),
    confirmLabel: isMe ? 'Leave it' : `Take ${first} off`,
    cancelLabel: isMe ? 'Stay on it' : `Keep ${first}`,
  }
}
