/*
 * Types `window.kivo` for the renderer, so that bridge calls are checked.
 */
import type { KivoBridge } from '#shared/ipcChannels/index.ts'

declare global {
  interface Window {
    readonly kivo: KivoBridge
  }
}
