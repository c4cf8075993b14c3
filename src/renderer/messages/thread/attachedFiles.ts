import { readAsBase64 } from '#renderer/data/saving/readAsBase64.ts'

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

/**
 * Stores them on this computer, so that a text neither goes out without its files nor is lost while they are uploaded.
 * Gives their ids, and the names of those that can't be read.
 */
export async function keepFiles(files: File[], isCurrent: () => boolean) {
  const ids: string[] = []
  const failed: string[] = []
  for (const file of files) {
    try {
      const data = await readAsBase64(file)
      if (!isCurrent()) break
      ids.push(await window.kivo.messages.keepFile(data, file.type, file.name))
    } catch {
      failed.push(file.name)
    }
  }
  return { ids, failed }
}
