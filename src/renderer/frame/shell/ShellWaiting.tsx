/*
 * Draws the loader shown until the lines or a page arrive.
 */
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

export const ShellWaiting = () => (
  <div className="kivo-shell__waiting">
    <KivoLoader size={32} />
  </div>
)
