/*
 * Draws the loader of a list, naming `what` in its label.
 */
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

export function ListLoading({ what }: { what: string }) {
  return (
    <div className="kivo-messages-list__loading">
      <KivoLoader variant="trace" size={48} label={`Loading ${what}`} delay />
    </div>
  )
}
