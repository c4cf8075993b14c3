import { linePath } from '#main/core/api/paths.ts'
import type { FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { TextFilesStore } from './textFilesStore.ts'

export interface TextFile {
  data_b64: string
  mime: string
  filename: string
}

export interface TextFilesDeps {
  store: TextFilesStore
  fields: Pick<FieldEncryption, 'encryptFieldFor' | 'decryptFieldFor'>
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  requireSession: () => Promise<{ practiceId: string }>
  epochGuard: () => () => boolean
  newId: () => string
}

export interface Uploaded {
  urls: string[]
  /** The names of files that the service doesn't take. */
  refused: string[]
  /** Why the text has to wait. Its files stay on this computer. */
  failure: ServiceAnswer | null
}

interface TextWithFiles {
  id: string
  lineId: string
}

const WAITS: Uploaded = { urls: [], refused: [], failure: { status: 0, outcome: 'notSent', data: null } }

/** Keeps the files of a text until they have gone out with it, as its words are. */
export function createTextFiles({ store, fields, request, requireSession, ...deps }: TextFilesDeps) {
  async function keepFile(file: TextFile): Promise<string> {
    const isCurrent = deps.epochGuard()
    const { practiceId } = await requireSession()
    const sealed = await fields.encryptFieldFor(practiceId, 'attachments', JSON.stringify(file))
    if (!isCurrent()) throw new Error('No active session')
    const id = deps.newId()
    store.add(id, sealed)
    return id
  }

  const post = (lineId: string, file: TextFile): Promise<ServiceAnswer> =>
    request(linePath(lineId, '/media/upload'), {
      method: 'POST',
      body: file,
      usable: (data) => textOrNull(recordOf(data).media_url) !== null,
    })

  async function uploadAll(text: TextWithFiles, ids: string[], isCurrent: () => boolean): Promise<Uploaded> {
    const { practiceId } = await requireSession()
    const urls: string[] = []
    const refused: string[] = []
    for (const fileId of ids) {
      const sealed = store.sealed(fileId)
      if (!sealed || !isCurrent()) return WAITS
      const file = JSON.parse((await fields.decryptFieldFor(practiceId, 'attachments', sealed)).toString()) as TextFile
      const answer = await post(text.lineId, file)
      if (answer.outcome === 'done') urls.push(textOf(recordOf(answer.data).media_url))
      else if (answer.outcome === 'refused' && answer.status !== 401) refused.push(file.filename)
      // Whatever became of the file, its text has not gone out.
      else return { ...WAITS, failure: { ...answer, outcome: 'notSent' } }
    }
    const mediaEnc =
      urls.length > 0 ? await fields.encryptFieldFor(practiceId, 'attachments', JSON.stringify(urls)) : null
    if (!isCurrent()) return WAITS
    store.replace(text.id, mediaEnc)
    return { urls, refused, failure: null }
  }

  /** Null for a text without files. */
  async function upload(text: TextWithFiles, isCurrent: () => boolean): Promise<Uploaded | null> {
    const ids = store.of(text.id)
    // The keychain may be busy: then the text waits, and doesn't go out without its pictures.
    return ids.length === 0 ? null : uploadAll(text, ids, isCurrent).catch(() => WAITS)
  }

  return { keepFile, upload }
}

export type TextFiles = ReturnType<typeof createTextFiles>
