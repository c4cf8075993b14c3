import './logo.css'
import { cx } from './cx.ts'
import { logoHorizontal, logoVertical } from './pictures/logos.ts'

const PICTURE = { horizontal: logoHorizontal, vertical: logoVertical }

export interface KivoLogoProps {
  variant: keyof typeof PICTURE
  className?: string
  alt?: string
}

/** The pictures follow the colour scheme of the place they stand in. */
export const KivoLogo = ({ variant, className, alt = 'Kivo' }: KivoLogoProps) => (
  <img className={cx('kivo-logo', className)} src={PICTURE[variant]} alt={alt} draggable={false} />
)
