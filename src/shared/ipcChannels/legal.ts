/*
 * Declares the calls for legal documents and the push `legal:required`, each tying a channel name
 * to its arguments and the type of its answer.
 */
import type { LegalDocument, LegalStatus, SubprocessorList } from '#shared/account/legal.ts'

import { afterDelivery, call, push } from './define.ts'

const BEFORE_KEYS = 'terms come before the keys'

/**
 * `openBaa` turns an omitted version into null, so the payload has a `version` key either way.
 */
export const legal = {
  status: call('LEGAL_STATUS').gives<LegalStatus | null>(BEFORE_KEYS),
  accept: call('LEGAL_ACCEPT', (documents: LegalDocument[]) => ({ documents })).gives<LegalStatus>(BEFORE_KEYS),
  openBaa: call('LEGAL_OPEN_BAA', (version?: string | null) => ({ version: version ?? null })).gives<void>(BEFORE_KEYS),
  subprocessors: call('LEGAL_SUBPROCESSORS').gives<SubprocessorList>(),
  onRequired: push('legal:required', afterDelivery<unknown[]>),
}
