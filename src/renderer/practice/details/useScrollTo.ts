import { useEffect, useRef } from 'react'

/** A `ref` for the place that a link leads to. It is scrolled to, and focused if it can be, once it is `ready`. */
export function useScrollTo<Element extends HTMLElement>(wanted: boolean, ready: boolean) {
  const place = useRef<Element>(null)
  useEffect(() => {
    if (!wanted || !ready) return
    place.current?.scrollIntoView({ behavior: 'smooth', block: 'start' })
    place.current?.focus({ preventScroll: true })
  }, [wanted, ready])
  return place
}
