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
          <button type="button" className="kivo-btn-filled" onClick={onKeep}>
            Keep editing
          </button>
          <LinkButton onClick={onDiscard}>Discard</LinkButton>
        </>
      }
    >
      {PROMPT}
    </Banner>
  </div>
)
