export const LEGAL_DOCUMENTS = ['terms', 'privacy', 'baa'] as const
export type LegalDocument = (typeof LEGAL_DOCUMENTS)[number]

export interface LegalStatus {
  /** What must be accepted before work goes on. */
  required: LegalDocument[]
  /** What a review may show; without it, everything that it was asked for. */
  due?: LegalDocument[]
  current: Partial<Record<LegalDocument, { version: string; url: string; effective_at?: string; summary?: string }>>
}
