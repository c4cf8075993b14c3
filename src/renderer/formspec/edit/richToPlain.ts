import { isRichText } from '#shared/formspec/richText.ts'

/** The visible words of a paragraph's text. "&amp;" is decoded last, or "&amp;lt;" would turn into a sign. */
export function richToPlain(text: string): string {
  if (!isRichText(text)) return text.trim()
  return text
    .replace(/<br\s*\/?>|<\/(?:p|li)>/gi, '\n')
    .replace(/<[^>]+>/g, '')
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&amp;', '&')
    .trim()
}
