/*
 * Renders the banners it is handed, in the order given. The owner gets a button that opens the
 * banner's url; any other role, null included, gets the same text followed by a request to ask the
 * owner, and no button.
 */
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { Banner } from '#ui/Banner.tsx'

import { askOwnerWords, PAYOUTS_COPY, type PayoutBanner, type PayoutsRole } from './payoutWords.ts'

interface PayoutBannersProps {
  banners: PayoutBanner[]
  role: PayoutsRole | null
  ownerFirstName: string | null
}

/** Only the owner can settle them at the processor's. */
export function PayoutBanners({ banners, role, ownerFirstName }: PayoutBannersProps) {
  const openLink = useOpenLink()
  return banners.map(({ key, text, url }) =>
    role === 'owner' ? (
      <Banner key={key} action={PAYOUTS_COPY.openInStripe} onAction={() => openLink(url)}>
        {text}
      </Banner>
    ) : (
      <Banner key={key}>
        {text} {askOwnerWords(ownerFirstName)}
      </Banner>
    ),
  )
}
