import type { LegalDocument, LegalStatus } from '#shared/account/legal.ts'

/** What is required comes before whatever someone asked to review. */
export function legalDocsToShow(
  status: LegalStatus | null,
  review: readonly LegalDocument[] | null,
): { docs: readonly LegalDocument[]; voluntary: boolean } {
  if (status && status.required.length > 0) return { docs: status.required, voluntary: false }
  const { due } = status ?? {}
  const docs = (status && review?.filter((document) => !due || due.includes(document))) ?? []
  return { docs, voluntary: docs.length > 0 }
}

/** Whether documents still wait, and whether the last of them has just been accepted, here or elsewhere. */
export function legalStatusStep(wasPending: boolean, status: LegalStatus | null) {
  const pending = status ? status.required.length > 0 : wasPending
  return { pending, accepted: wasPending && !pending }
}
