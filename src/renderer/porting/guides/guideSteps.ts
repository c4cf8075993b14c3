/*
 * Holds the steps of the guided porting form and decides which one a saved request reopens at. The
 * proof step's title depends on whether the chosen source has bills.
 */
import type { PortRecord } from '#shared/lines/porting.ts'

import { sourceInfo } from './sources.ts'

export const GUIDE_STEPS = [
  { key: 'number', title: 'Your number' },
  { key: 'where', title: 'Where it is now' },
  { key: 'account', title: 'Carrier account' },
  { key: 'address', title: 'Address and signer' },
  { key: 'loa', title: 'Authorization' },
  { key: 'bill', title: 'Proof of the number' },
  { key: 'review', title: 'Review and send' },
] as const

/**
 * Derived from the list above, whose `as const` keeps the keys as literals. Without it this type
 * would widen to string.
 */
export type GuideStepKey = (typeof GUIDE_STEPS)[number]['key']

export function proofStepTitle(source: string | null): string {
  // An unknown or null source has no info and falls through to the general title.
  const info = sourceInfo(source)
  return info?.screenshotProof ? `Screenshot of ${info.name}` : 'Proof of the number'
}

/** The step at which a saved request reopens. `firstUnfinished` is where it would reopen without guides. */
export function guideResumeStep<Step extends string>(
  { stage, source }: Pick<PortRecord, 'stage' | 'source'>,
  firstUnfinished: Step,
): Step | 'where' {
  // A request that was sent back keeps its step even without a source.
  if (stage === 'needs_corrections' || source) return firstUnfinished
  // Without a source, a draft goes back to the choice of company, even from 'review'. Past the
  // draft stage, 'account' alone is replaced, and 'address' stays 'address'.
  return firstUnfinished === 'account' || stage === 'draft' ? 'where' : firstUnfinished
}
