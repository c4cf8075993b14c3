import { useEffect, useRef, type IframeHTMLAttributes } from 'react'

import { useStableCallback } from '#ui/useStableCallback.ts'

import { h } from './page/dom.ts'

const EMPTY_PAGE = '<!doctype html><html lang="en"><head></head><body></body></html>'

interface FormFrameProps extends Omit<
  IframeHTMLAttributes<HTMLIFrameElement>,
  'onLoad' | 'sandbox' | 'src' | 'srcDoc'
> {
  title: string
  /** The form's style sheets, in order. Read once, when the document is ready. */
  css: readonly string[]
  /** Called with the styled, empty document, and with null when it goes. Draw and listen from here. */
  onDocument: (document: Document | null) => void
}

/** A link would replace the frame's document. */
function stopLinks(event: Event) {
  if (!(event.target as Element).closest('a[href]')) return
  event.preventDefault()
  event.stopPropagation()
}

/** A document of its own for a drawn form, in which no script runs. */
export function FormFrame({ css, onDocument, ...attributes }: FormFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const tell = useStableCallback(onDocument)
  useEffect(() => () => tell(null), [tell])

  function ready() {
    const document = frame.current?.contentDocument
    if (!document) return
    document.head.append(h('style', {}, css.join('\n')))
    document.addEventListener('click', stopLinks, true)
    document.addEventListener('auxclick', stopLinks, true)
    tell(document)
  }
  return <iframe ref={frame} {...attributes} sandbox="allow-same-origin" srcDoc={EMPTY_PAGE} onLoad={ready} />
}
