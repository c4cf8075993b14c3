import { KeyIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'

import { useKeysShut } from './keysShut.ts'
import { LoadError } from './LoadError.tsx'

/** For what the practice's key opens. After a forgotten password, no computer hands that key over by itself. */
export function KeyOnItsWay({ what, ...words }: { what: string; title: string; text: string }) {
  const keysShut = useKeysShut()
  if (keysShut) return <LoadError what={what} onRetry={keysShut.recover} />
  return <EmptyState icon={<KeyIcon size={22} />} {...words} />
}
