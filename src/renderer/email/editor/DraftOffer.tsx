/*
 * Asks whether to go on with unsaved changes or discard them, for as long as at least one offer
 * exists. One pair of buttons answers for all the offers together.
 */
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { Offer } from './useLocalDraft.ts'

const PROMPT = 'Keep editing your unsaved changes?'
const BEHIND =
  'Someone has changed this email since. Their version is below, and yours would replace it, so copy what you need first.'

interface DraftOfferProps {
  /** More than one if the e-mail is kept in parts. */
  offers: readonly (Pick<Offer, 'isBehind'> | null | undefined)[]
  onKeep: () => void
  onDiscard: () => void
}

export function DraftOffer({ offers, onKeep, onDiscard }: DraftOfferProps) {
  if (!offers.some(Boolean)) return null
  // One offer that is behind is enough to turn the whole banner into the warning; the question
  // then moves up into the title to make room for it.
  const isBehind = offers.some((offer) => offer?.isBehind)
  return (
    <div role="alertdialog" aria-label={PROMPT}>
      <Banner
        tone={isBehind ? 'attention' : 'info'}
        title={isBehind && PROMPT}
        actions={
          <>
            <ActionButton look="filled" onClick={onKeep}>
              Keep editing
            </ActionButton>
            <LinkButton onClick={onDiscard}>Discard</LinkButton>
          </>
        }
      >
        {isBehind ? BEHIND : PROMPT}
      </Banner>
    </div>
  )
}
