/*
 * Draws a template's form as a small, inert preview. Nothing is loaded until the picture comes
 * near the visible area; then the template is fetched and rendered into a shadow root on the host
 * element. A new template or practice name clears the old drawing and makes another in the same
 * root.
 */
import './formPicture.css'
import { useEffect, useRef, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { baseCss } from '#renderer/formspec/look/styleSheets.ts'
import { renderForm } from '#renderer/formspec/page/renderForm.ts'
import type { FormTemplate } from '#shared/forms/formTemplates.ts'

/**
 * Made on first use and then shared by all pictures, so the base styles are parsed once and not
 * for each template.
 */
let sheet: CSSStyleSheet | undefined

/** In a tree of its own, since the form's classes would clash with those of the screens. Returns what removes it again. */
function drawForm(element: HTMLElement, { form_spec, theme_spec }: FormTemplate, practiceName: string): () => void {
  if (!sheet) {
    sheet = new CSSStyleSheet()
    sheet.replaceSync(baseCss)
  }
  // An element can have only one shadow root, and attaching a second throws. Redrawing therefore
  // uses the one that is there.
  const root = element.shadowRoot ?? element.attachShadow({ mode: 'open' })
  root.adoptedStyleSheets = [sheet]
  const page = document.createElement('div')
  // Takes out whatever an earlier drawing left behind.
  root.replaceChildren(page)
  return renderForm(page, {
    formSpec: form_spec,
    themeSpec: theme_spec,
    mode: 'preview',
    showKivoBranding: false,
    consentPracticeName: practiceName,
  })
}

interface FormPictureProps {
  templateId: string
  practiceName: string
}

/** The beginning of a template's form as clients see it, drawn small. Nothing in it works. */
export function FormPicture({ templateId, practiceName }: FormPictureProps) {
  const host = useRef<HTMLSpanElement>(null)
  // Only ever goes from false to true, so scrolling away doesn't undo the picture.
  const [near, setNear] = useState(false)
  const { data } = useLoad({
    key: ['formTemplates', templateId, practiceName],
    load: () => window.kivo.formsTemplates.get(templateId, practiceName),
    enabled: near,
  })

  useEffect(() => {
    const element = host.current
    if (!element) return
    // The margin of 200px starts loading shortly before the picture scrolls into view.
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setNear(true),
      { rootMargin: '200px' },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  useEffect(() => {
    // Returns the remover as the effect's cleanup, so the old form is taken down before a redraw
    // and on unmounting.
    if (host.current && data) return drawForm(host.current, data, practiceName)
    return undefined
  }, [data, practiceName])

  return (
    <span className="kivo-form-picture" aria-hidden inert>
      <span ref={host} className="kivo-form-picture__page" />
    </span>
  )
}
