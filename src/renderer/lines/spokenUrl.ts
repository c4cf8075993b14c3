/** A text read aloud by the service, as an address that can be played. */
export async function spokenUrl(voice: string, text: string): Promise<string> {
  const spoken = await window.kivo.lines.ttsPreview(voice, text)
  if (!spoken) throw new Error('no_preview')
  return `data:${spoken.mime};base64,${spoken.base64_audio}`
}
