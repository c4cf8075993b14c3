/*
 * Turns packets, their items and the save state into the words shown in the interface. formRow is
 * the one place that decides whether a form is deleted or unpublished; packetProblems counts its
 * verdicts, and packetStatusLine puts that count into the editor's status. The functions are pure,
 * so the same data gives the same text wherever it is shown.
 */
import type { FailureWords } from '#renderer/data/reading/failure.ts'
import type { Packet, PacketFormOption, PacketItem } from '#shared/forms/packets.ts'
import { dots, plural } from '#shared/values/words.ts'

export const PACKET_DUE_TEXT = 'On the day you pick when you send it.'
export const PACKET_REMINDER_TEXT = 'By email, 3 days and 1 day before it’s due.'

export const PACKET_FAILURE: FailureWords = {
  failure: 'That didn’t work. Try again.',
  codes: {
    FORM_NOT_PUBLISHED: 'One of these forms isn’t published. Publish it in My forms first.',
    FORM_NOT_FOUND: 'One of these forms was deleted.',
    BUNDLE_NOT_FOUND: 'This packet was deleted.',
    SLUG_CONFLICT: 'Another packet already uses this link.',
    FORBIDDEN: 'Only owners and admins can change packets.',
  },
}

export const questionsText = (count: number): string => plural(count, 'question')
export const problemsText = (count: number): string => `${plural(count, 'form needs', 'forms need')} attention`
/**
 * `to` counts from 0 and the text from 1: `to` = 0 with a total of 3 reads "moved to place 1 of
 * 3."
 */
export const movedText = (name: string, to: number, total: number): string =>
  `${name} moved to place ${to + 1} of ${total}.`
export const linkWord = (enabled: boolean): string => (enabled ? 'Link on' : 'Link off')

export const formCountText = ({ items, items_loaded }: Packet): string =>
  items_loaded ? plural(items.length, 'form') : 'Its forms didn’t load'

/** Why the packet can't be sent, without a full stop. */
export function packetBlocker({ items, items_loaded, enabled }: Packet): string | null {
  // An empty packet is reported before a link that is off. A list that failed to load may also be
  // empty, so it isn't taken as proof that there are no forms.
  if (items_loaded && items.length === 0) return 'Add a form first'
  return enabled ? null : 'Turn the link on first'
}

export function packetSubtitle(packet: Packet): string {
  // Missing stats count as never sent and no average, which leaves both parts out.
  const { sent = 0, avg_days_to_finish: days = null } = packet.stats ?? {}
  // An average of 0.4 reads "under a day", and 2.6 is rounded to "3 days". The check is against
  // null, so an average of 0 still shows.
  return dots(
    formCountText(packet),
    sent > 0 && `sent ${plural(sent, 'time')}`,
    days !== null && `avg ${days < 1 ? 'under a day' : plural(Math.round(days), 'day')} to finish`,
  )
}

export interface FormRowText {
  name: string
  sub: string
  problem: 'deleted' | 'not_published' | null
}

/** `forms` is undefined while the practice's forms are unknown: only a list that loaded can show that one was deleted. */
export function formRow(item: PacketItem, forms: PacketFormOption[] | undefined): FormRowText {
  // The packet's own title and description win over the form's, but a description never hides the
  // notice that a form is deleted or unpublished.
  const { title_override: title, description_override: description } = item
  if (!forms) return { name: title ?? 'Form', sub: description ?? 'Form details couldn’t load', problem: null }
  const form = forms.find(({ form_id }) => form_id === item.form_id)
  if (!form) return { name: title ?? 'A deleted form', sub: 'Deleted · remove it from the packet', problem: 'deleted' }
  const name = title ?? form.name
  if (form.publishable) return { name, sub: description ?? questionsText(form.question_count), problem: null }
  return {
    name,
    sub: 'Not published · clients can’t open it until it’s published in My forms',
    problem: 'not_published',
  }
}

/**
 * Gives 0 while `forms` is undefined, since formRow then reports no problem for any item.
 */
export const packetProblems = ({ items }: Pick<Packet, 'items'>, forms: PacketFormOption[] | undefined): number =>
  items.filter((item) => formRow(item, forms).problem).length

export type SaveState = 'idle' | 'saving' | 'failed'

/**
 * Saving and failure come first, so the problem count shows only once nothing is pending. A failed
 * save asks for attention even with no problem forms.
 */
export function packetStatusLine({ enabled, save, problems }: { enabled: boolean; save: SaveState; problems: number }) {
  const link = linkWord(enabled)
  if (save === 'saving') return { text: dots(link, 'Saving…'), attention: false }
  if (save === 'failed') return { text: dots(link, 'Last change not saved'), attention: true }
  return { text: dots(link, 'Saved', problems > 0 && problemsText(problems)), attention: problems > 0 }
}
