import './moment.css'
import { cx } from '#ui/cx.ts'
import { MOMENT_SIZES, momentImage, type MomentName } from '#ui/pictures/momentImages.ts'

import { useMomentScheme } from './useMomentScheme.ts'

/** The pictures last shown. Without them the browser would decode a picture anew at each visit and hold every copy. */
const shown = new Map<MomentName, HTMLImageElement>()

export function BrandMoment({ name, className }: { name: MomentName; className?: string }) {
  const scheme = useMomentScheme()
  const [width, height] = MOMENT_SIZES[name]
  const [double, triple] = [momentImage(name, scheme, '2x'), momentImage(name, scheme, '3x')]
  return (
    <img
      ref={(image) => void (image && shown.set(name, image))}
      className={cx('kivo-moment', `kivo-moment--${name}`, className)}
      src={double || undefined}
      srcSet={double && triple ? `${double} 2x, ${triple} 3x` : undefined}
      width={width}
      height={height}
      alt=""
      aria-hidden
      draggable={false}
      decoding="async"
      data-moment={name}
      data-scheme={scheme}
    />
  )
}
