/*
 * Fetches received photos, decrypts them, has them rebuilt, and stores the encrypted result for
 * viewing and saving. Prefetching, viewing and saving all go through ensureImage, which shares one
 * run per photo. A run prefers the stored copy and downloads only without a readable one. Failures
 * are either final, which is recorded in the store, or pending, which records nothing, so that a
 * later request tries again.
 */
import { setImmediate } from 'node:timers/promises'

import type { getFromStorage } from '#main/core/api/fileStorage.ts'
import { AnswerTooLargeError } from '#main/core/api/httpRequest.ts'
import { isProxyPage } from '#main/core/api/proxyPage.ts'
import { decryptBytes, TAG_BYTES } from '#main/core/crypto/aesGcm.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import { shortError } from '#main/core/logEvent.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import type { Practice, SecureChatContext } from '#main/messages/secure/secureChatContext.ts'
import { saysOk, sessionPath, type SecureChatImageMeta } from '#main/messages/secure/secureChatRecords.ts'
import type { SessionKeys } from '#main/messages/secure/sessionKeysCore.ts'
import { imageKindOf } from '#shared/files/imageKinds.ts'
import {
  safeImageName,
  SECURE_CHAT_IMAGE_MAX_BYTES,
  type FinalImageState,
  type SecureImageAnswer,
} from '#shared/messages/secureChat.ts'
import { errorCodeIn, recordOf, textOrNull } from '#shared/values/read.ts'

import type { RebuildImage } from './imageRebuildCore.ts'

const PREFETCH_BATCH = 20

export interface ReceivePhotosDeps extends SecureChatContext {
  getFromStorage: typeof getFromStorage
  rebuildImage: RebuildImage
  /** Rejects when the password couldn't be checked. */
  verifyPassword: (password: string) => Promise<boolean>
  startSaving: typeof startSaving
}

type Photo = { ok: true; bytes: Buffer; meta: SecureChatImageMeta } | { ok: false; state: 'pending' | FinalImageState }
/**
 * Bytes, a final state that gives the photo up, or a reason to try again later; the reason goes no
 * further than the log.
 */
type Download = { bytes: Buffer } | { final: FinalImageState } | { retryBecause: string }

const PENDING: Photo = { ok: false, state: 'pending' }

/** Only the rebuilt copy of a received photo is ever kept, shown or saved. */
export function createReceivePhotos(deps: ReceivePhotosDeps, keys: SessionKeys) {
  const { request, store, now, info, warn } = deps
  const running = new Map<string, Promise<Photo>>()
  // Photos that prefetching has already tried, whatever came of it. Viewing and saving ignore this
  // set, so they can still retry a pending one.
  const prefetched = new Set<string>()

  async function download(url: string): Promise<Download> {
    try {
      // The encrypted file is longer than the photo by its authentication tag, so a photo of
      // exactly the maximum size must still fit.
      const answer = await deps.getFromStorage(url, SECURE_CHAT_IMAGE_MAX_BYTES + TAG_BYTES)
      // A page put in by a proxy says nothing about the photo, so it must not count as a final
      // failure.
      if (isProxyPage(answer)) return { retryBecause: 'download_page' }
      const { status, bytes } = answer
      if (status === 404) return { final: 'missing' }
      return status === 200 ? { bytes } : { retryBecause: `download_${status}` }
    } catch (error) {
      // A file over the limit won't get smaller, so this is final. Other errors go up to
      // ensureImage, which turns them into pending.
      if (error instanceof AnswerTooLargeError) return { final: 'invalid' }
      throw error
    }
  }

  async function fetchSecureChatImage(
    practice: Practice,
    sessionId: string,
    meta: SecureChatImageMeta,
  ): Promise<Download> {
    const key = await keys.recoverSessionKey(practice, sessionId)
    if (!key) return { retryBecause: 'no_session_key' }
    const answer = await request(sessionPath(sessionId, `/attachments/${meta.blob_id}/download-url`))
    if (answer.status === 410) return { final: 'expired' }
    // A 404 alone doesn't give the photo up; it takes this error code as well.
    if (answer.status === 404 && errorCodeIn(answer.data) === 'ATTACHMENT_NOT_FOUND') return { final: 'missing' }
    const url = textOrNull(recordOf(dataOf(answer)).download_url)
    if (!url || !saysOk(answer.data)) return { retryBecause: `download_url_${answer.status}` }

    const downloaded = await download(url)
    if (!('bytes' in downloaded)) return downloaded
    const bytes = decryptBytes(key, Buffer.from(meta.iv, 'base64'), downloaded.bytes)
    // Bytes that don't decrypt, or whose type isn't the one the message claims, would be no better
    // after another download.
    return bytes && imageKindOf(bytes) === meta.mime ? { bytes } : { final: 'invalid' }
  }

  async function openReceivedImage(
    practice: Practice,
    message_id: string,
    received: Buffer,
    claimed: SecureChatImageMeta,
  ): Promise<Photo> {
    // The received bytes are wiped whether the rebuild succeeds or fails, so nothing after this
    // line may read them.
    const rebuilt = await deps.rebuildImage(received, claimed.mime).finally(() => received.fill(0))
    // The rebuild may have waited in a queue for long, so the practice is checked again before the
    // store is written.
    practice.assertCurrent()
    // The sandbox failed, not the photo: nothing is recorded, and the next request starts over.
    if (!rebuilt.ok && !rebuilt.final) {
      warn('secure_chat_image_rebuild_retry_later', { message_id, reason: rebuilt.reason })
      return PENDING
    }
    if (!rebuilt.ok) {
      store.giveUpImage(message_id, 'blocked')
      warn('secure_chat_image_blocked', { message_id, reason: rebuilt.reason })
      return { ok: false, state: 'blocked' }
    }
    const { bytes, mime, width, height } = rebuilt.image
    // Type, size and dimensions come from the rebuilt image, not from the sender's claims, and the
    // name is adapted to the new type.
    const meta = { ...claimed, mime, width, height, size: bytes.length, name: safeImageName(claimed.name, mime) }
    // With a large photo each step takes a while, so other work gets a turn between them.
    await setImmediate()
    const [imageEnc, metaEnc] = [await practice.encryptImage(bytes), await practice.encryptMeta(meta)]
    await setImmediate()
    // Encrypting gave up control again, so the earlier check no longer covers this write.
    practice.assertCurrent()
    store.saveRebuiltImage(message_id, imageEnc, metaEnc, now())
    info('secure_chat_image_stored', { message_id, bytes: bytes.length })
    return { ok: true, bytes, meta }
  }

  // Looks at the stored copy first, then at a recorded state, and only then asks the service.
  async function loadImage(sessionId: string, message_id: string): Promise<Photo> {
    const practice = await deps.practice()
    if (!practice) return PENDING
    const row = store.message(sessionId, message_id)
    if (row?.kind !== 'image') return { ok: false, state: 'missing' }
    const meta = await practice.readMeta(row)
    if (!meta) return { ok: false, state: 'invalid' }

    const stored = store.image(message_id)
    const bytes = stored && (await practice.readImage(stored.image_enc))
    // A stored copy that hasn't been rebuilt yet goes through the rebuild now, without a download.
    if (bytes) return stored.rebuilt ? { ok: true, bytes, meta } : openReceivedImage(practice, message_id, bytes, meta)
    // An unreadable copy doesn't end the run; the photo is downloaded again if its state allows
    // that.
    if (stored) warn('secure_chat_image_local_copy_unreadable', { message_id })
    // A photo with a recorded state other than ready isn't fetched again.
    if (row.image_state && row.image_state !== 'ready') return { ok: false, state: row.image_state }
    if (!meta.blob_id) return PENDING

    const fetched = await fetchSecureChatImage(practice, sessionId, meta)
    if ('bytes' in fetched) return openReceivedImage(practice, message_id, fetched.bytes, meta)
    if ('retryBecause' in fetched) {
      warn('secure_chat_image_fetch_retry_later', { message_id, reason: fetched.retryBecause })
      return PENDING
    }
    practice.assertCurrent()
    store.giveUpImage(message_id, fetched.final)
    warn('secure_chat_image_unavailable', { message_id, state: fetched.final })
    return { ok: false, state: fetched.final }
  }

  /** Never rejects. A second request for a photo joins the running one. */
  function ensureImage(sessionId: string, messageId: string): Promise<Photo> {
    const id = `${sessionId}/${messageId}`
    // A finished run is removed from the map, so a pending result isn't remembered and the next
    // request makes a real attempt.
    const run =
      running.get(id) ??
      loadImage(sessionId, messageId)
        .catch((error: unknown) => {
          warn('secure_chat_image_fetch_failed', { message_id: messageId, error: shortError(error) })
          return PENDING
        })
        .finally(() => running.delete(id))
    // The removal in finally runs asynchronously, so it can't come before this line and leave a
    // finished run in the map.
    running.set(id, run)
    return run
  }

  /** The server keeps photos only for a while, so they are fetched before anyone looks. Never rejects. */
  async function prefetchImages(sessionId: string): Promise<void> {
    try {
      for (const messageId of store.unfetchedImages(sessionId, PREFETCH_BATCH)) {
        if (prefetched.has(messageId)) continue
        prefetched.add(messageId)
        // One after another, so that a chat full of photos doesn't start all its downloads at
        // once.
        await ensureImage(sessionId, messageId)
      }
    } catch (error) {
      warn('secure_chat_image_prefetch_failed', { session_id: sessionId, error: shortError(error) })
    }
  }

  async function getImage(sessionId: string, messageId: string): Promise<SecureImageAnswer> {
    const photo = await ensureImage(sessionId, messageId)
    await setImmediate()
    // A failed photo is already in the form of the answer, with its state.
    return photo.ok ? { ok: true, photo: new Blob([photo.bytes], { type: photo.meta.mime }) } : photo
  }

  async function saveImage(sessionId: string, messageId: string, password: string) {
    if (!sessionId || !messageId || !password) throw new Error('session_id, message_id and password required')
    const save = deps.startSaving()
    // Checked before the photo is loaded. A check that couldn't be made rejects with its own error
    // and isn't reported as a wrong password.
    if (!(await deps.verifyPassword(password))) throw new Error('incorrect_password')
    const photo = await ensureImage(sessionId, messageId)
    // The state becomes part of the error, as in image_pending or image_expired.
    if (!photo.ok) throw new Error(`image_${photo.state}`)
    const { name, mime } = photo.meta
    const filterName = mime === 'image/png' ? 'PNG image' : 'JPEG image'
    const saved = await save({ title: 'Save Photo', name, filterName, bytes: photo.bytes })
    if ('error' in saved) throw new Error(saved.error)
    // Closing the dialog without saving is a normal result, not an error.
    if ('canceled' in saved) return { saved: false } as const
    info('secure_chat_image_saved', { message_id: messageId })
    return { saved: true, path: saved.path } as const
  }

  // Clearing lets prefetching try every photo again; runs in progress go on.
  return { prefetchImages, getImage, saveImage, clear: () => prefetched.clear() }
}
