/*
 * Keeps the settings of each practice's website chat and the pictures it shows, and serves those
 * pictures. Settings are merged into one stored object per practice. A picture is uploaded in two
 * steps: initiate checks the file and grants an upload, and finalize puts the picture to use once
 * its bytes are there. The picture route then finds the bytes by the same id and sends them with
 * the content type noted at initiate.
 */
import { randomUUID } from 'node:crypto'

import { resolveKivoConfig } from '#shared/account/kivoConfig.ts'
import {
  CHAT_AVATAR_DEFAULT,
  checkChatImageFile,
  type ChatImageFailureKind,
  type ChatImageKind,
} from '#shared/messages/chatPictures.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { isRecordObject, oneOf, recordOf, textOf } from '#shared/values/read.ts'
import { stockAvatar } from '#standin/demo/demoPictures.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { grantUpload, storedBytes } from '#standin/storage.ts'
import { signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

import { refuseFields } from './refuseFields.ts'

/** Where the browser finds the chats' own pictures, which the development shell fetches from here. */
const PICTURES = `${resolveKivoConfig({}).picturesUrl}/chat-pictures`

/**
 * The record type asks for a code for each kind of failure, so a new kind won't compile until it
 * has one here.
 */
const REFUSALS: Record<ChatImageFailureKind, string> = {
  too_large: 'FILE_TOO_LARGE',
  wrong_type: 'UNSUPPORTED_TYPE',
  heic: 'UNSUPPORTED_TYPE',
  rejected: 'FILE_REJECTED',
  failed: 'UPLOAD_FAILED',
}

export const chatWidgetOf = (world: World, practiceId: string) =>
  world.feature<ChatWidgetConfig>(`chatWidget:${practiceId}`, () => ({}))

/** The settings of the chat on a practice's website, with its pictures. */
export function chatWidgetRoutes(world: World): Routes {
  // Content types by upload id, in one record for all practices. Initiate writes them and the
  // picture route reads them.
  const types = () => world.feature<Record<string, string>>('chatPictures', () => ({}))

  // Reads the kind from the path, so that avatar and logo share their handlers. Any other word
  // there is answered as an unknown route.
  const forKind = (handler: (kind: ChatImageKind, request: Request, caller: Caller) => Answer) =>
    adminsOnly(world, (request, caller) => {
      const kind = oneOf(['avatar', 'logo'], request.params.kind)
      return kind ? handler(kind, request, caller) : refuse(404, 'ROUTE_NOT_FOUND')
    })

  return {
    'GET /practice/chat-config': signedIn(world, (_request, { practiceId }) =>
      ok({ data: chatWidgetOf(world, practiceId) }),
    ),
    'PATCH /practice/chat-config': adminsOnly(world, ({ body }, { practiceId }) => {
      if (!isRecordObject(body)) return refuse(422, 'INVALID_BODY')
      // A body without a color passes, so other settings can be changed alone. When given, the
      // color needs the long form: "#1a2B3c" passes and "#abc" doesn't.
      const hasColor = !('theme_color' in body) || /^#[\da-f]{6}$/i.test(textOf(body.theme_color))
      const refusal = refuseFields(hasColor ? [] : [{ path: ['theme_color'], message: 'Use six digits' }])
      if (refusal) return refusal
      const widget = Object.assign(chatWidgetOf(world, practiceId), body)
      if (widget.enabled) {
        // Both are set the first time the chat is turned on and kept after that, so turning it off
        // and on again doesn't change the widget's id.
        widget.created_at ??= timestamp(world)
        widget.widget_id ??= `w_${randomUUID().replaceAll('-', '')}`
      }
      return ok({ data: widget })
    }),

    'POST /practice/chatbot-:kind/initiate': forKind((kind, { body }) => {
      const { content_type: type, size_bytes: size } = recordOf(body)
      const problem = checkChatImageFile(kind, { type: textOf(type), size: Number(size) })
      if (problem) return refuse(400, REFUSALS[problem])
      const { id, ...grant } = grantUpload(world, textOf(type), Number(size))
      types()[id] = textOf(type)
      return ok({ ...grant, gcs_path: id })
    }),
    'POST /practice/chatbot-:kind/finalize': forKind((kind, { body }, { practiceId }) => {
      const id = textOf(recordOf(body).gcs_path)
      if (!storedBytes(world, id)) return refuse(400, 'UPLOAD_FAILED')
      const url = `${PICTURES}/${id}`
      // An avatar needs two fields, because `avatar_id` chooses between the stock pictures and the
      // uploaded one. A logo has just its address.
      const inUse = kind === 'avatar' ? { avatar_id: 'custom', custom_avatar_url: url } : { logo_url: url }
      Object.assign(chatWidgetOf(world, practiceId), inUse)
      return ok({ url })
    }),
    'DELETE /practice/chatbot-:kind': forKind((kind, _request, { practiceId }) => {
      const widget = chatWidgetOf(world, practiceId)
      if (kind === 'logo') widget.logo_url = null
      else widget.custom_avatar_url = null
      // Without its picture, "custom" would point at nothing, so the default takes over. A stock
      // avatar that is in use stays chosen.
      if (kind === 'avatar' && widget.avatar_id === 'custom') widget.avatar_id = CHAT_AVATAR_DEFAULT
      return ok({ data: widget })
    }),

    'GET /chat-pictures/:id': ({ params: { id = '' } }) => {
      const bytes = storedBytes(world, id)
      return bytes
        ? { status: 200, body: bytes, headers: { 'Content-Type': types()[id] ?? 'image/png' } }
        : { status: 404 }
    },
    'GET /kivo-chat-avatars/avatar-:number.png': ({ params }) => ({
      status: 200,
      body: stockAvatar(Number(params.number)),
      headers: { 'Content-Type': 'image/png' },
    }),
  }
}
