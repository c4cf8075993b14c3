export const PASSWORD = 'correct horse battery'

/** What a person does in their browser at the address that Kivo opened. */
export async function onPortal(url: string, fields: Record<string, string>): Promise<string> {
  // The application insists on a secure address; the stand-in answers without a certificate.
  const { origin, pathname, searchParams } = new URL(url.replace('https:', 'http:'))
  const body = new URLSearchParams([...searchParams, ...Object.entries(fields)])
  const page = await fetch(origin + pathname, { method: 'POST', body })
  return page.text()
}
