import { rmSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'

import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { filesOf } from '#main/core/wipeClasses.ts'
import { removePrivateFile, writePrivateFile } from '#main/core/writePrivateFile.ts'

const LIFETIME_MS = 120_000

/** Pictures, PDF, sound, video, contact cards and plain text. Whatever else someone sends might be run by opening it. */
const SHOWN = new Set(
  `png jpg jpeg gif webp heic heif avif bmp tif tiff pdf mp3 mpeg m4a aac wav x-wav ogg oga opus amr flac
  mp4 mov quicktime m4v 3gp 3gpp 3g2 webm mpg avi vcf vcard x-vcard txt plain`.split(/\s+/),
)

/** Whether a received file may be opened with the computer's own program for it. */
export const opensSafely = (name: string): boolean => SHOWN.has(name.toLowerCase().split('.').at(-1) ?? '')

export interface FileToOpen {
  /** One of the registered folders in the computer's temporary one. */
  folder: string
  name: string
  bytes: Uint8Array
  lifetimeMs?: number
}

/** Opens a copy that only this person can read and that is soon gone. Rejects when nothing could open it. */
export async function openPrivately({ folder, name, bytes, lifetimeMs = LIFETIME_MS }: FileToOpen): Promise<void> {
  const { temp, now, shell } = runtime()
  const safeName = name.slice(-100).replace(/[^\w.-]/g, '_')
  const path = join(temp, folder, `${now()}_${safeName}`)
  await mkdir(join(temp, folder), { recursive: true, mode: 0o700 })
  await writePrivateFile(path, bytes)
  setTimeout(() => void removePrivateFile(path).catch(() => {}), lifetimeMs).unref()
  await shell.openExternal(path)
}

/** Removes the opened copies, at quit and after a crash. */
export function removeOpenedFiles(): void {
  for (const { name, base } of filesOf(['session'])) {
    if (base === 'temp') rmSync(join(runtime().temp, name), { recursive: true, force: true })
  }
}

onQuit(removeOpenedFiles)
