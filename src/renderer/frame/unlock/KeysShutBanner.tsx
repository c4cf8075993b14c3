/*
 * Offers the way to recovery while useKeysShut reports shut keys, and renders nothing when it
 * gives null.
 */
import { Banner } from '#ui/Banner.tsx'
import { useKeysShut } from '#ui/states/keysShut.ts'
import { KEYS_SHUT_COPY as COPY } from '#ui/states/stateCopy.ts'

export function KeysShutBanner() {
  const keysShut = useKeysShut()
  if (!keysShut) return null
  return (
    <Banner action={COPY.action} onAction={keysShut.recover}>
      {COPY.banner}
    </Banner>
  )
}
