import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { faxRoute } from '#shared/practice/fax.ts'
import { RECORD_ID, textOf, textsIn } from '#shared/values/read.ts'
import { plural } from '#shared/values/words.ts'

import type { FaxCoreDeps } from './faxApi.ts'
import type { FaxCore } from './faxCore.ts'

/** It names nobody, so it reads the same while names are hidden. */
const notice = (title: string, body: string, key: string, routeTo: string): NotifyRequest => ({
  kind: 'faxes',
  title,
  body,
  generic: { title, body },
  key,
  routeTo,
})

/** The desktop notice for a fax frame of the realtime signal, if it deserves one. */
export async function faxNotice(
  frame: Record<string, unknown>,
  { get, me }: Pick<FaxCore, 'get'> & Pick<FaxCoreDeps, 'me'>,
): Promise<NotifyRequest | null> {
  const id = textOf(frame.fax_id)
  if (!RECORD_ID.test(id)) return null
  if (frame.status === 'received') {
    const read = await get(id)
    const fax = read.ok ? read.fax : null
    if (fax?.direction !== 'inbound' || fax.done) return null
    return notice('New fax', fax.pages ? plural(fax.pages, 'page') : 'Open it in Faxes', `fax:${id}`, faxRoute(fax))
  }
  if (frame.status !== 'failed' || !textsIn(frame.recipient_subs).includes((await me()) ?? '')) return null
  const body = 'It’s in Faxes › Sent with the reason and Send again.'
  return notice('Fax didn’t go through', body, `fax_failed:${id}`, faxRoute({ id, direction: 'outbound' }))
}
