/*
 * Turns a chosen source and name into a stored draft. The name and list ids are tidied just before
 * sending; on success the list of newsletters is reloaded and the draft's page opens.
 */
import { useAction } from '#renderer/data/saving/useAction.ts'
import { draftPath } from '#renderer/newsletters/addresses.ts'
import { reloadNewsletters } from '#renderer/newsletters/useNewsletters.ts'
import type { DraftSource } from '#shared/newsletters/newsletters.ts'
import { useMounted } from '#ui/useMounted.ts'

import { draftListIds, draftNameFor } from './draftNames.ts'

/** Makes the newsletter on the service, one at a time, and opens it, unless the person has gone elsewhere meanwhile. */
export function useStartDraft(preselect: readonly string[], onNavigate: (path: string) => void) {
  const isMounted = useMounted()
  return useAction(
    (source: DraftSource, name: string, _query = '') =>
      window.kivo.newsletters.createDraft({
        name: draftNameFor(name),
        source,
        listIds: draftListIds(preselect),
      }),
    {
      failure: 'The newsletter wasn’t started. Try again.',
      codes: { NOT_SENT: 'You’re offline. Try again when you’re back online.' },
      look: () => onNavigate('/forms/newsletters'),
      // The optional third argument isn't sent to the service; it is only appended to the draft's
      // path. The reload comes before the mounted check, since the list has changed even for
      // someone who has left.
      onDone: ({ newsletterId }, _source, _name, query = '') => {
        reloadNewsletters()
        if (isMounted()) onNavigate(draftPath(newsletterId) + query)
      },
    },
  )
}
