import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

const PROMPT = 'Keep editing your unsaved changes?'

interface DraftOfferProps {
  onKeep: () => void
  onDiscard: () => void
}

export const DraftOffer = ({ onKeep, onDiscard }: DraftOfferProps) => (
  <div role="alertdialog" aria-label={PROMPT}>
    <Banner
      tone="info"
      actions={
        <>
          <ActionButton look="filled" onClick={onKeep}>
            Keep editing
          </ActionButton>
          <LinkButton onClick={onDiscard}>Discard</LinkButton>
        </>
      }
    >
      {PROMPT}
    </Banner>
  </div>
)
