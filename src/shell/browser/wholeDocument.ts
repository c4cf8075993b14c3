import type { Reply } from '#shell/api.ts'

/** A document with all that it needs; it reaches nothing else and runs no scripts. */
export interface WholeDocument {
  url: string
  answer: (url: string) => Reply | null
}

const PICTURE = /data:(image\/[\w+.-]+);base64,([\w+/=]{50000,})/g

const OWN_POLICY = /<meta[^>]+content-security-policy[^>]*>/i

/** Pictures travel one by one, because the browser takes no message above 100 MB. The document's own policy may forbid that. */
export function wholeDocument(origin: string, html: string): WholeDocument {
  const url = `${origin}/`
  const policy = `default-src 'none'; img-src data: ${origin}; font-src data:; style-src 'unsafe-inline'`
  const replies = new Map<string, Reply>()
  const body = html.replace(OWN_POLICY, '').replace(PICTURE, (_, type: string, data: string) => {
    const address = `${url}${replies.size}`
    replies.set(address, { headers: { 'Content-Type': type }, body: Buffer.from(data, 'base64') })
    return address
  })
  replies.set(url, { headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': policy }, body })
  return { url, answer: (asked) => replies.get(asked) ?? null }
}
