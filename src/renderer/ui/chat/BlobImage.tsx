import { useCallback, type ComponentProps } from 'react'

/** A picture from memory. Its object URL is released with it. */
export function BlobImage({ blob, ...image }: { blob: Blob } & ComponentProps<'img'>) {
  const show = useCallback(
    (element: HTMLImageElement) => {
      const url = URL.createObjectURL(blob)
      element.src = url
      return () => URL.revokeObjectURL(url)
    },
    [blob],
  )
  return <img ref={show} decoding="async" {...image} />
}
