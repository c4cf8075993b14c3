import type { Removable } from '#renderer/data/needs/removable.ts'

/** What clients reach by a link. */
export type LinkedThing = Removable<'form' | 'packet' | 'formLink'>

/** The address that clients can't open any more, and what to call it beside the question. */
export async function lostLink({ kind, id }: LinkedThing): Promise<{ address: string; words: string } | null> {
  const { forms, formsPackets } = window.kivo
  if (kind === 'formLink') return { address: id, words: 'the old link' }
  const address =
    kind === 'form'
      ? (await forms.list()).forms.find(({ form_id }) => form_id === id)?.hosted_url
      : kind === 'packet' && (await formsPackets.list()).find(({ bundle_id }) => bundle_id === id)?.hosted_url
  return address ? { address, words: 'its link' } : null
}

/** Whether a text of the record leads to the address, or to one below it. */
export const leadsTo = (record: unknown, address: string): boolean =>
  JSON.stringify(record ?? null)
    .split(address.replace(/^https?:\/\//, ''))
    .slice(1)
    .some((rest) => !/^[\w-]/.test(rest))
