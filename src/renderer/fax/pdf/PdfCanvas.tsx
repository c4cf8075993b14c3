import './pdfCanvas.css'
import { useEffect, useRef, useState } from 'react'

import { drawPage, type PdfDoc } from './pdfRenderer.ts'

export interface PdfCanvasProps {
  doc: PdfDoc
  n: number
  width: number
  /** Without it the page is a thumbnail, drawn once it is in view and nothing else is being drawn. */
  label?: string
}

const lastDrawing = new WeakMap<PdfDoc, Promise<unknown>>()

/** Every page and size gets a canvas of its own, so two drawings never share one. */
export const PdfCanvas = (props: PdfCanvasProps) => <Sheet key={`${props.n} ${props.width}`} {...props} />

function Sheet({ doc, n, width, label }: PdfCanvasProps) {
  const ref = useRef<HTMLCanvasElement>(null)
  const [state, setState] = useState<'drawing' | 'drawn' | 'failed'>('drawing')
  const isThumbnail = label === undefined

  useEffect(() => {
    const canvas = ref.current
    if (!canvas) return
    let wanted = true
    const draw = async () => {
      if (!wanted) return
      await drawPage(doc, n, canvas, width * Math.min(devicePixelRatio, 2)).then(
        () => setState('drawn'),
        () => setState('failed'),
      )
    }
    const drawAfter = (earlier?: Promise<unknown>) => lastDrawing.set(doc, Promise.resolve(earlier).then(draw))
    const observer = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      observer.disconnect()
      drawAfter(lastDrawing.get(doc))
    })
    if (isThumbnail) observer.observe(canvas)
    else drawAfter()
    return () => {
      wanted = false
      observer.disconnect()
    }
  }, [doc, n, width, isThumbnail])

  // A blank sheet would pass for an empty page.
  if (state === 'failed' && !isThumbnail) return <p role="alert">This page couldn’t be drawn.</p>
  if (isThumbnail) return <canvas ref={ref} className="kivo-pdf-canvas" style={{ width }} aria-hidden />
  const isDrawing = state === 'drawing'
  return (
    <div className="kivo-pdf-canvas__sheet">
      <canvas
        ref={ref}
        className="kivo-pdf-canvas"
        style={{ width }}
        role="img"
        aria-label={label}
        aria-busy={isDrawing}
      />
      {isDrawing && (
        <p className="kivo-pdf-canvas__drawing" role="status">
          Drawing this page…
        </p>
      )}
    </div>
  )
}
