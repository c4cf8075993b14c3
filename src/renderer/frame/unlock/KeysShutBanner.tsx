import { Banner } from '#ui/Banner.tsx'
import { useKeysShut } from '#ui/states/keysShut.ts'
import { KEYS_SHUT_COPY as COPY } from '#ui/states/stateCopy.ts'

/** `addsLines`: a line can be added here. It may get a new key, after which Kivo refuses the old password. */
export function KeysShutBanner({ addsLines }: { addsLines: boolean }) {
  const keysShut = useKeysShut()
  if (!keysShut) return null
  return (
    <Banner action={COPY.action} onAction={keysShut.recover}>
      {COPY.banner} {addsLines && COPY.beforeNewLine}
    </Banner>
  )
}
