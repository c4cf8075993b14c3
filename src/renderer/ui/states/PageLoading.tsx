import './pageLoading.css'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

export interface PageLoadingProps {
  /** What Kivo is doing, such as "Loading calls". */
  children: string
  size?: number
}

/** Fills the place of a page's content during its first read. */
export const PageLoading = ({ children, size = 56 }: PageLoadingProps) => (
  <div className="kivo-page-loading">
    <KivoLoader variant="trace" size={size} label={children} />
    <p aria-hidden>{children}</p>
  </div>
)
