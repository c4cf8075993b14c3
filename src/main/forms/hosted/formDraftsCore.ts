import type { JsonFile } from '#main/core/jsonFile.ts'
import type { FormDraft } from '#shared/forms/forms.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { recordOf } from '#shared/values/read.ts'

import { sanitizeDraft } from './formRecords.ts'

export interface FormDraftsDeps {
  file: Pick<JsonFile, 'readOrThrow' | 'write'>
  practiceId: () => Promise<string | undefined>
  epochGuard: () => () => boolean
  now: () => number
}

/** The builder's unpublished work. It holds questions, never a client's answers. */
export function createFormDrafts({ file, practiceId, epochGuard, now }: FormDraftsDeps) {
  const inTurn = createInTurn()

  function withDrafts<Result>(
    formId: string,
    work: (drafts: Record<string, unknown>, key: string) => Result | Promise<Result>,
  ) {
    const isCurrent = epochGuard()
    return inTurn('drafts', async () => {
      const key = `${(await practiceId()) ?? 'unknown'}::${formId}`
      if (!isCurrent()) throw new Error('SESSION_ENDED')
      // Taken for an empty file, one that can't be read for a moment would lose the other drafts at the next save.
      return work(recordOf(file.readOrThrow()), key)
    })
  }

  return {
    /** Of all forms, since a sign-out deletes the file. */
    countDrafts: () => Object.values(recordOf(file.readOrThrow())).filter(Boolean).length,
    getDraft: (formId: string) => withDrafts(formId, (drafts, key) => sanitizeDraft(drafts[key])),
    saveDraft: (formId: string, given: FormDraft) =>
      withDrafts(formId, (drafts, key) => {
        const draft = sanitizeDraft(given)
        if (!draft) throw new Error('Invalid draft')
        return file.write({ ...drafts, [key]: { ...draft, saved_at: now() } })
      }),
    changeDraft: (formId: string, change: (draft: FormDraft) => FormDraft) =>
      withDrafts(formId, async (drafts, key) => {
        const draft = sanitizeDraft(drafts[key])
        if (draft) await file.write({ ...drafts, [key]: change(draft) })
      }),
    clearDraft: (formId: string) => withDrafts(formId, (drafts, key) => file.write({ ...drafts, [key]: undefined })),
  }
}
