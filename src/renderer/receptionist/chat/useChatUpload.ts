import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'
import { CHAT_IMAGE_CODES, type ChatImageKind } from '#shared/messages/chatPictures.ts'
import { useBriefly } from '#ui/useBriefly.ts'

import { chatImageAccept, CHAT_IMAGE_ERRORS, failureKindOf, prepareChatImage } from './chatImages.ts'

const SAVED_MS = 4000

export type ChatUpload = ReturnType<typeof useChatUpload>

/** Uploads the chat's photo or logo, which the service then puts into use. */
export function useChatUpload(kind: ChatImageKind, onUploaded: (url: string) => void) {
  const saved = useSaved()
  const [isSaved, showSaved, hideSaved] = useBriefly(SAVED_MS)
  const [sent, setSent] = useState<{ file: PictureFile; url?: string } | null>(null)
  const errors = CHAT_IMAGE_ERRORS[kind]

  const upload = useAction(
    async (picked: File | PictureFile) => {
      // If the new file can't be read, "Try again" must not send the one before it.
      if (picked instanceof File) setSent(null)
      const file = picked instanceof File ? await beforeSending(prepareChatImage(kind, picked)) : picked
      setSent({ file })
      const { url } = await (kind === 'avatar'
        ? window.kivo.chatbot.uploadAvatar(file)
        : window.kivo.chatbot.uploadLogo(file))
      return { file, url }
    },
    {
      check: ['receptionist', 'chat'],
      inline: true,
      failure: errors.failed.text,
      codes: Object.fromEntries(
        Object.values(CHAT_IMAGE_CODES).map((code) => [code, errors[failureKindOf(code)].text]),
      ),
      onDone: ({ file, url }) => {
        setSent({ file, url })
        onUploaded(url)
        showSaved()
        saved()
      },
    },
  )

  const picture = sent && `data:${sent.file.mime};base64,${sent.file.dataB64}`
  function pick() {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = chatImageAccept(kind)
    input.onchange = () => input.files?.[0] && upload.run(input.files[0])
    input.click()
  }
  return {
    busy: upload.busy,
    isSaved,
    /** The last picture, from this computer: while it is on its way, and for the address that it then got. */
    pictureFor: (url: string | null | undefined) => (upload.busy || (url && url === sent?.url) ? picture : null),
    error: upload.error && { ...errors[failureKindOf(upload.failure?.code ?? null)], text: upload.error },
    /** Ends what it says of the last upload. */
    clear: () => {
      upload.clear()
      hideSaved()
    },
    pick,
    retry: () => (sent ? upload.run(sent.file) : pick()),
  }
}
