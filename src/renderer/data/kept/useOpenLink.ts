import { useAction } from '#renderer/data/saving/useAction.ts'

/** Opens an address in the person's browser or mail application, and says so if that fails. */
export const useOpenLink = () =>
  useAction((url: string) => window.kivo.system.openExternal(url), {
    failure: 'Couldn’t open that link.',
    keyOf: (url) => url,
  }).run
