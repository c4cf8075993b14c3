import type { Load } from '#renderer/data/reading/useLoad.ts'
import { Banner } from '#ui/Banner.tsx'

/** Keeps a failed read from passing for a practice without a 911 address. */
export const AddressesUnread = ({ from }: { from: Pick<Load<unknown>, 'failed' | 'reload'> }) =>
  from.failed && (
    <Banner action="Try again" onAction={() => void from.reload()}>
      Couldn’t load your practice’s 911 addresses.
    </Banner>
  )
