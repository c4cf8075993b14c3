import { useMemo } from 'react'

interface ServerHtmlFrameProps {
  /** A whole document that the service made. */
  html: string
  title: string
  className?: string
  width?: number
  /** A content security policy for a document that a stranger may have written. */
  policy?: string
}

/** Shows a document in which nothing runs and no link leads anywhere. */
export const ServerHtmlFrame = ({ html, policy, ...frame }: ServerHtmlFrameProps) => (
  <iframe sandbox="" srcDoc={useMemo(() => withoutWaysOut(html, policy), [html, policy])} {...frame} />
)

/** The sandbox allows no new windows, so a link that asks for one does nothing; any other would replace the document. */
function withoutWaysOut(html: string, policy: string | undefined): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  // A browser connects to a frame's host before the policy refuses it.
  for (const one of page.querySelectorAll('base, iframe, frame')) one.remove()
  for (const link of page.querySelectorAll('[target]')) link.removeAttribute('target')
  // The Tab key would stop at links that do nothing, and get stuck there if the document is replaced at that moment.
  for (const link of page.querySelectorAll('a')) link.tabIndex = -1
  const base = page.createElement('base')
  base.target = '_blank'
  page.head.prepend(base)
  if (policy) {
    const meta = page.createElement('meta')
    meta.httpEquiv = 'Content-Security-Policy'
    meta.content = policy
    page.head.prepend(meta)
  }
  return `<!doctype html>${page.documentElement.outerHTML}`
}
