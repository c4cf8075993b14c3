export const LEGAL_DOCUMENTS = ['terms', 'privacy', 'baa'] as const
export type LegalDocument = (typeof LEGAL_DOCUMENTS)[number]

export interface LegalStatus {
  /** What must be accepted before work goes on. */
  required: LegalDocument[]
  /** What a review may show; without it, everything that it was asked for. */
  due?: LegalDocument[]
  current: Partial<Record<LegalDocument, { version: string; url: string; effective_at?: string; summary?: string }>>
}

export type SubprocessorField = 'entity' | 'purpose' | 'data' | 'phi' | 'baa' | 'location'

export interface Subprocessor extends Partial<Record<SubprocessorField, string>> {
  id: string
  name: string
  /** The fields whose facts aren't confirmed yet. */
  to_confirm?: string[]
}

export interface SubprocessorList {
  version?: string
  /** Days, as YYYY-MM-DD. */
  updated?: string
  effective?: string
  notice_days?: number
  contact?: string
  changes?: string[]
  subprocessors: Subprocessor[]
}
