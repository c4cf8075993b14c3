import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { textOrNull } from '#shared/values/read.ts'

/** A photo that was removed here although the service couldn't delete it. */
const hiddenAvatar = storedValue('kivo.webchat.hiddenAvatar', textOrNull)

/** A photo's address changes with each signature. */
const avatarIdentity = (url: string) => url.split(/[?#]/, 1)[0] || null

export const hideAvatar = (url: string | null): void => hiddenAvatar.set(url && avatarIdentity(url))

/** The address of the practice's own photo, unless it was removed on this computer. */
export function useOwnPhoto(url: string | null | undefined): string | null {
  const hidden = useStore(hiddenAvatar)
  return url && avatarIdentity(url) !== hidden ? url : null
}
