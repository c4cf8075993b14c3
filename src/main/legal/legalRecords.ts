/*
 * Turns the service's loosely typed legal answers into the app's own types, dropping document
 * kinds the app doesn't know.
 */
import { LEGAL_DOCUMENTS, type LegalDocument, type LegalStatus } from '#shared/account/legal.ts'
import { listOf, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/**
 * Anything but a list gives an empty list, and unknown entries are skipped: `['baa', 'x', 3]`
 * becomes `['baa']`.
 */
export const legalDocumentsIn = (value: unknown): LegalDocument[] =>
  listOf(value).flatMap((kind) => oneOf(LEGAL_DOCUMENTS, kind) ?? [])

/** Null when the response doesn't say what is required, which is not the same as nothing. */
export function legalStatusFromApi(value: unknown): LegalStatus | null {
  const { required, due, current } = recordOf(value)
  if (!Array.isArray(required)) return null
  const documents = LEGAL_DOCUMENTS.flatMap((kind) => {
    const { version, url, effective_at: effective, summary } = recordOf(recordOf(current)[kind])
    const [effectiveAt, words] = [textOrNull(effective), textOrNull(summary)]
    // Either a version or an address is enough to keep a document; with neither there is nothing
    // to show for it.
    if (!textOrNull(version) && !textOrNull(url)) return []
    return [
      [
        kind,
        {
          version: textOf(version),
          url: textOf(url),
          ...(effectiveAt && { effective_at: effectiveAt }),
          ...(words && { summary: words }),
        },
      ],
    ]
  })
  // `due` stays absent when the service didn't send a list, so that callers can tell that from an
  // empty one.
  return {
    required: legalDocumentsIn(required),
    ...(Array.isArray(due) && { due: legalDocumentsIn(due) }),
    current: Object.fromEntries(documents),
  }
}
