import { runtime } from '#main/core/runtime.ts'

/** The made-up host of the screens: it exists only inside our own browser. */
export const APP_HOST = 'kivo.invalid'
export const START_PAGE = `https://${APP_HOST}/index.html`
export const DEVELOPMENT_SERVER = 'http://127.0.0.1:5174'

const LONGEST = 8192

/** The screens route by the fragment, so every one of their addresses is the start page. */
export function isAppPageUrl(address: string): boolean {
  if (address.length > LONGEST || !URL.canParse(address)) return false
  const { origin, pathname } = new URL(address)
  if (!runtime().packaged && origin === DEVELOPMENT_SERVER) return true
  return origin + pathname === START_PAGE
}
