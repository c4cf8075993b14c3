import { readAsBase64 } from '#renderer/data/readAsBase64.ts'

const MAX_FILES = 5
const MAX_SIZE = 5 * 1024 * 1024

/** The files of a text once `chosen` have been added as far as the limits allow, and what to say of the rest. */
export function addFiles(attached: File[], chosen: File[]): { files: File[]; warnings: string[] } {
  const fitting = chosen.filter((file) => file.size <= MAX_SIZE)
  const tooLarge = chosen.length - fitting.length
  const warnings = [
    tooLarge === 1 && '1 file is over 5 MB and wasn’t added',
    tooLarge > 1 && `${tooLarge} files are over 5 MB and weren’t added`,
    attached.length + fitting.length > MAX_FILES && 'Up to 5 files per text',
  ]
  return { files: [...attached, ...fitting].slice(0, MAX_FILES), warnings: warnings.filter((text) => text !== false) }
}

/** One after another. Gives the media addresses, and the names of the files that failed. */
export async function uploadFiles(lineId: string, files: File[], isCurrent: () => boolean) {
  const urls: string[] = []
  const failed: string[] = []
  for (const file of files) {
    try {
      const data = await readAsBase64(file)
      if (!isCurrent()) break
      urls.push((await window.kivo.messages.uploadMedia(lineId, data, file.type, file.name)).media_url)
    } catch {
      failed.push(file.name)
    }
  }
  return { urls, failed }
}
