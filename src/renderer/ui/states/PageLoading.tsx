import './pageLoading.css'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

export interface PageLoadingProps {
  /** What Kivo is doing, such as "Opening the fax". */
  children: string
}

/** Fills the place of a document while it opens. Lists and pages show skeleton rows. */
export const PageLoading = ({ children }: PageLoadingProps) => (
  <div className="kivo-page-loading">
    <KivoLoader variant="trace" size={40} label={children} />
    <p aria-hidden>{children}</p>
  </div>
)
