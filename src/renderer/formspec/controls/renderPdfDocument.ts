/*
 * Shows a PDF that belongs to a form: a preview or a card in its place, a bar with the download
 * link, and a box to acknowledge it. The address is checked once by documentUrl, and its result
 * decides about the frame and the bar alike. Only the acknowledgement is an answer.
 */
import { partKey } from '#renderer/formspec/answers/formValues.ts'
import { PDF_COPY } from '#renderer/formspec/formCopy.ts'
import { h, NEW_WINDOW } from '#renderer/formspec/page/dom.ts'
import { icon } from '#renderer/formspec/page/icons.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { webLink } from '#shared/values/links.ts'

import { tickBox } from './choiceControls.ts'
import { shortFileSize } from './renderFile.ts'

const UNNAMED_FILE = 'document.pdf'

/** https, or the page's own site. In a frame or a link, "javascript:" would run with the client's answers in reach. */
function documentUrl(raw: unknown): string | undefined {
  // Plain http is let through here only so that the next line can compare origins: it passes on
  // the page's own site and nowhere else.
  const url = webLink(raw, { http: true })
  return url && (url.protocol === 'https:' || url.origin === location.origin) ? url.href : undefined
}

/**
 * The hint tells two cases apart: a file that can't be previewed here, and no file at all.
 */
const buildFallbackCard = (name: string, hasFile: boolean) =>
  h(
    'div',
    'kivo-pdf-document__fallback',
    h('span', 'kivo-pdf-document__fallback-icon', icon('document')),
    h('span', 'kivo-pdf-document__fallback-name', name),
    h('span', 'kivo-pdf-document__fallback-hint', hasFile ? PDF_COPY.previewLater : PDF_COPY.noFile),
  )

export function renderPdfDocument(element: ElementOf<'pdf_document'>, context: RenderContext) {
  const { file_name: fileName, size_bytes: size = 0 } = element
  // The stock name says nothing to a reader, so it counts as missing. "document.pdf" with the
  // label "Policy" shows as "Policy".
  const name = (fileName !== UNNAMED_FILE && fileName) || element.label || PDF_COPY.unnamed
  const url = documentUrl(element.url)
  // The tick is stored under a key of its own, made from the element's id and "ack".
  const ackKey = partKey(element.id, 'ack')
  // The application's content security policy allows no frame with an address.
  const canPreview = url && !('kivo' in window)

  // A file known only by its local path has no address to frame, but the card still treats it as
  // present.
  const preview = canPreview
    ? h('iframe', { class: 'kivo-pdf-document__iframe', loading: 'lazy', src: url, title: name })
    : buildFallbackCard(name, Boolean(url || element.local_path))
  const fileBar = h(
    'div',
    'kivo-pdf-document__info',
    h(
      'div',
      'kivo-pdf-document__file-info',
      h('span', 'kivo-pdf-document__file-icon', icon('document')),
      h('span', 'kivo-pdf-document__file-name', name),
      size > 0 && h('span', 'kivo-pdf-document__meta', shortFileSize(size)),
    ),
    h(
      'a',
      { class: 'kivo-pdf-document__download', href: url, download: fileName, ...NEW_WINDOW },
      icon('download'),
      PDF_COPY.download,
    ),
  )
  const acknowledgement = h(
    'label',
    'kivo-checkbox kivo-pdf-document__ack',
    tickBox(ackKey, context, { class: 'kivo-pdf-document__ack-checkbox', name: ackKey }),
    h('span', {}, PDF_COPY.acknowledge(name)),
  )
  // Without a usable address the bar is left out, so no dead download link appears. The
  // acknowledgement doesn't depend on the address.
  return h(
    'div',
    'kivo-pdf-document',
    h('div', 'kivo-pdf-document__preview', preview),
    url && fileBar,
    element.require_acknowledgment && acknowledgement,
  )
}
