/*
 * Shows one photo of a secure chat, from placeholder to picture or to a note on why there is none.
 * The hook owns the view: "loading" waits for the box to be seen, and the answer then moves it to
 * "ready" or to a failed state. The component draws whichever view is current and hands an opened
 * photo to its parent. Only "pending" offers a retry, which returns to "loading" and starts over.
 */
import './secureImage.css'
import { useEffect, useRef, useState } from 'react'

import type { SecureChatImageInfo, SecureChatMessage, SecureImageAnswer } from '#shared/messages/secureChat.ts'
import { ImageIcon, ShieldAlertIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { BLOCKED_HINT, BLOCKED_TEXT, GONE_TEXT } from './secureChatCopy.ts'

/**
 * The url is an object URL that belongs to the photo's component and is revoked when that
 * unmounts, so it mustn't be used for longer.
 */
export interface OpenedPhoto {
  messageId: string
  image: SecureChatImageInfo
  url: string
}

type SecureImageView =
  | { kind: 'ready'; url: string }
  | { kind: 'loading' | Exclude<SecureImageAnswer, { ok: true }>['state'] }

/** Fetches the photo once it has scrolled into view: a chat may hold fifty of them. */
function useSecureImage({ session_id, message_id }: SecureChatMessage, { state }: SecureChatImageInfo) {
  const box = useRef<HTMLDivElement>(null)
  // A photo that the message already reports as blocked or gone starts in that state and is never
  // fetched. As a view, "pending" means that a fetch brought no photo, so a photo still pending at
  // the service starts as "loading".
  const [view, setView] = useState<SecureImageView>({
    kind: state === 'pending' || state === 'ready' ? 'loading' : state,
  })

  useEffect(() => {
    // The cleanup frees the photo's memory once the view changes or the component unmounts.
    if (view.kind === 'ready') return () => URL.revokeObjectURL(view.url)
    if (view.kind !== 'loading' || !box.current) return
    let wanted = true
    async function load() {
      // Disconnecting first keeps a photo that scrolls in and out from being fetched twice.
      observer.disconnect()
      const answer = await window.kivo.secureChat.getImage(session_id, message_id).catch(() => null)
      // Checked before the object URL is made, since nothing would revoke one made after the
      // cleanup.
      if (!wanted) return
      setView(
        answer?.ok ? { kind: 'ready', url: URL.createObjectURL(answer.photo) } : { kind: answer?.state ?? 'pending' },
      )
    }
    const observer = new IntersectionObserver((entries) => entries.some((entry) => entry.isIntersecting) && void load())
    observer.observe(box.current)
    return () => {
      wanted = false
      observer.disconnect()
    }
  }, [view, session_id, message_id])

  // The new object changes `view`, which runs the effect again. By then the loading box is drawn
  // and its ref is set.
  return { box, view, retry: () => setView({ kind: 'loading' }) }
}

interface SecureChatImageProps {
  message: SecureChatMessage
  image: SecureChatImageInfo
  onOpen: (photo: OpenedPhoto) => void
}

export function SecureChatImage({ message, image, onOpen }: SecureChatImageProps) {
  const { box, view, retry } = useSecureImage(message, image)
  // The claimed size reserves the space while loading, so the messages around it don't jump when
  // the photo arrives.
  const { name, width, height } = image
  // A photo that failed its checks may claim any size, so its note ignores the claim.
  const shape = { aspectRatio: `${width} / ${height}` }

  switch (view.kind) {
    case 'ready':
      return (
        <button
          type="button"
          className="kivo-text-quiet kivo-secure-image kivo-secure-image--ready"
          style={shape}
          aria-label={`Open photo: ${name.toLowerCase()}`}
          onClick={() => onOpen({ messageId: message.message_id, image, url: view.url })}
        >
          <img src={view.url} alt={`Photo: ${name}`} width={width} height={height} decoding="async" />
        </button>
      )
    // The one view that carries the ref, because only here does the hook have something to
    // observe.
    case 'loading':
      return (
        <div
          ref={box}
          className="kivo-text-quiet kivo-secure-image"
          style={shape}
          role="img"
          aria-label="Loading photo"
          aria-busy
        >
          <ImageIcon size={22} />
        </div>
      )
    case 'pending':
      return (
        <div className="kivo-text-quiet kivo-secure-image" style={shape}>
          Couldn’t load the photo.
          <LinkButton onClick={retry}>Try again</LinkButton>
        </div>
      )
    case 'blocked':
      return (
        <div className="kivo-text-quiet kivo-secure-image">
          <ShieldAlertIcon size={22} />
          <strong>{BLOCKED_TEXT}</strong>
          {message.direction === 'patient' && BLOCKED_HINT}
        </div>
      )
    // These states are final, so there is no retry, just the words for each.
    case 'expired':
    case 'missing':
    case 'invalid':
      return (
        <div className="kivo-text-quiet kivo-secure-image">
          <ImageIcon size={22} />
          {GONE_TEXT[view.kind]}
        </div>
      )
  }
}
