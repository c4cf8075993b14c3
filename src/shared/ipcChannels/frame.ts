import { afterDelivery, call, push } from './define.ts'

export const legal = {
  status: call('LEGAL_STATUS').gives<unknown>('terms come before the keys'),
  accept: call('LEGAL_ACCEPT', (documents: string[]) => ({ documents })).gives<unknown>('terms come before the keys'),
  openBaa: call('LEGAL_OPEN_BAA', (version?: string | null) => ({ version: version ?? null })).gives<unknown>(
    'terms come before the keys',
  ),
  subprocessors: call('LEGAL_SUBPROCESSORS'),
  onRequired: push('legal:required', afterDelivery<unknown[]>),
}
