import type { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

interface WebsiteMissingProps {
  business: ReturnType<typeof useBusinessDetails>
  onOpenDetails: () => void
}

/** Why the chat can't be turned on: it works on the practice's website only. */
export const WebsiteMissing = ({ business, onOpenDetails }: WebsiteMissingProps) =>
  business.failed ? (
    <>
      Couldn’t load your website. <LinkButton onClick={() => void business.reload()}>Try again</LinkButton>
    </>
  ) : (
    <>
      Add your website in <LinkButton onClick={onOpenDetails}>Practice details</LinkButton> first. The chat only works
      there.
    </>
  )
