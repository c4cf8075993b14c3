import { idInPath } from '#main/core/api/paths.ts'
import { within } from '#main/core/async/within.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf } from '#shared/values/read.ts'

import type { InboxDeps } from './inboxContext.ts'
import { wordsFromSpec, type FormWords, type StoredSubmission } from './submissionRecords.ts'

const KEPT_MS = 5 * MINUTE_MS
const FAILURE_KEPT_MS = MINUTE_MS / 2
/** After this, choices show their raw values until the submission is opened again. */
const WAIT_MS = 3000

export type WithFormWords = ReturnType<typeof createFormWords>['withFormWords']

/** Older envelopes came without the words of their choices. */
export function createFormWords({ request, now, warn }: Pick<InboxDeps, 'request' | 'now' | 'warn'>) {
  const kept = new Map<string, { until: number; words: Promise<FormWords | null> }>()

  function wordsOf(formId: string): Promise<FormWords | null> {
    const known = kept.get(formId)
    if (known && now() < known.until) return known.words
    const entry = { until: now() + KEPT_MS, words: read() }
    kept.set(formId, entry)
    return entry.words

    async function read() {
      const answer = await request(`/forms/${idInPath(formId)}/config`)
      const body = recordOf(dataOf(answer))
      const spec = recordOf(recordOf(body.data).form_spec ?? body.form_spec)
      // Words that an unreadable answer seems to lack would be missing from the submission for good.
      if (answer.outcome === 'done' && Array.isArray(spec.elements)) return wordsFromSpec(spec)
      warn('forms_inbox_options_failed', { status: answer.status })
      entry.until = now() + FAILURE_KEPT_MS
      return null
    }
  }

  /**
   * The submission with the words that its form has now. They are stored with it, so that a choice that is renamed later
   * doesn't change what the client answered.
   */
  async function withFormWords(stored: StoredSubmission, formId: string | null): Promise<StoredSubmission> {
    const words = stored.options || !formId ? null : await within(WAIT_MS, wordsOf(formId))
    if (!words) return stored
    const hasLabels = Object.keys(stored.labels).length > 0
    return { ...stored, labels: hasLabels ? stored.labels : words.labels, options: words.options }
  }

  return { withFormWords, reset: () => kept.clear() }
}
