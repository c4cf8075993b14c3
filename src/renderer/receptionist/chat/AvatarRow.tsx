/*
 * Lets someone pick the chat's picture from the standard ones or their own photo, upload a photo,
 * or remove it. The choice is saved through the shared chat setup, while the upload belongs to the
 * parent and is only shown and started here. Removal is a small flow of its own in `useRemoval`:
 * ask, run, then show "Removed" briefly. Upload and removal share one status row, so each step
 * clears or hides what the other left there.
 */
import './avatarRow.css'
import { useId, useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { CHAT_AVATAR_DEFAULT } from '#shared/messages/chatPictures.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PersonIcon, UploadIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { useBriefly } from '#ui/useBriefly.ts'

import { FieldError } from './ChatFields.tsx'
import { AVATAR_OPTIONS, defaultAvatar } from './chatLook.ts'
import { useChatSetup } from './chatSetup.ts'
import { hideAvatar, useOwnPhoto } from './ownPhoto.ts'
import { Done, UploadStatus } from './UploadParts.tsx'
import type { ChatUpload } from './useChatUpload.ts'

/**
 * Four seconds.
 */
const REMOVED_MS = 4000

export interface AvatarRowProps {
  upload: ChatUpload
  /** Applies what the service has already stored. */
  apply: (changes: ChatWidgetConfig) => void
  /**
   * Reads the setup again; here it serves the retry of a photo that didn't load.
   */
  reload: () => Promise<void>
}

/** The chat's picture: one of nine, or the practice's own photo. */
export function AvatarRow({ upload, apply, reload }: AvatarRowProps) {
  const { config, save, readOnly } = useChatSetup()
  const group = useId()
  const ownPhoto = useOwnPhoto(config.custom_avatar_url)
  // Keeps the address that failed rather than a flag, so a new photo at another address gets its
  // own try.
  const [brokenPhoto, setBrokenPhoto] = useState<string | null>(null)
  // The null check matters: with no photo both are null, and comparing them alone would call that
  // broken.
  const isBroken = ownPhoto !== null && ownPhoto === brokenPhoto
  const removal = useRemoval(ownPhoto, apply)
  // The mark goes only once the reload has succeeded. Then the image is mounted again and the
  // browser gets another try at loading it; after a failed reload the icon stays.
  const retryPhoto = useAction(() => reload().then(() => setBrokenPhoto(null)))

  // Clears what the last upload left in the status row. The save isn't awaited; a failure shows in
  // the `FieldError` below.
  function choose(avatar_id: string) {
    upload.clear()
    void save({ avatar_id })
  }
  // One radio for a standard picture or for the photo, whose id is 'custom'. The shared name makes
  // them a single group, and `checked` follows the setup, not the click.
  const chooser = (id: string, label: string) => (
    <input
      type="radio"
      name={group}
      aria-label={label}
      checked={config.avatar_id === id}
      disabled={readOnly || upload.busy}
      onChange={() => choose(id)}
    />
  )

  // During an upload the new picture with a loader takes the place of the old photo's tile, and
  // the link to remove a photo is hidden. While the question is open it stands in place of that
  // link.
  return (
    <div className="kivo-avatar-row">
      <span id={group} className="kivo-avatar-row__label">
        Avatar
      </span>
      <div className="kivo-avatar-row__tiles" role="radiogroup" aria-labelledby={group}>
        {AVATAR_OPTIONS.map(({ id, label, url }) => (
          <label key={id} className="kivo-avatar-row__tile">
            {chooser(id, label)}
            <img src={url} alt="" />
          </label>
        ))}
        {upload.busy ? (
          <span className="kivo-avatar-row__tile" aria-hidden>
            <img src={upload.pictureFor(null) ?? ''} alt="" />
            <KivoLoader size={16} delay={false} decorative />
          </span>
        ) : (
          ownPhoto && (
            <label className="kivo-avatar-row__tile">
              {chooser('custom', 'Your photo')}
              {isBroken ? (
                <PersonIcon size={20} />
              ) : (
                <img
                  src={upload.pictureFor(ownPhoto) ?? ownPhoto}
                  alt="Your photo"
                  onError={() => setBrokenPhoto(ownPhoto)}
                />
              )}
            </label>
          )
        )}
        <button
          type="button"
          className="kivo-avatar-row__tile"
          aria-label="Upload your own photo"
          title="Upload your own photo"
          disabled={readOnly || upload.busy}
          onClick={upload.pick}
        >
          <UploadIcon size={18} />
        </button>
      </div>

      <UploadStatus upload={upload}>
        {removal.busy && 'Removing…'}
        {removal.isDone && <Done>Removed</Done>}
        {isBroken && !removal.busy && (
          <>
            Couldn’t load your photo ·{' '}
            <LinkButton disabled={retryPhoto.busy} onClick={retryPhoto.run}>
              Try again
            </LinkButton>
          </>
        )}
      </UploadStatus>
      <ErrorLine>{removal.error}</ErrorLine>

      {removal.isAsking ? (
        <div className="kivo-avatar-row__confirm" role="group" aria-label="Remove your photo?">
          <img src={defaultAvatar} alt="" />
          <p>Remove your photo? Your website chat will go back to a standard avatar.</p>
          <LinkButton
            tone="urgent"
            onClick={() => {
              // Otherwise the result of an earlier upload could stay in the status row beside
              // "Removing…".
              upload.clear()
              removal.run()
            }}
          >
            Remove
          </LinkButton>
          <LinkButton autoFocus onClick={() => removal.ask(false)}>
            Cancel
          </LinkButton>
        </div>
      ) : (
        !readOnly &&
        ownPhoto &&
        !upload.busy &&
        !removal.busy && (
          <LinkButton tone="urgent" onClick={() => removal.ask(true)}>
            Remove photo
          </LinkButton>
        )
      )}
      {readOnly && <Hint>Only owners and admins can change this.</Hint>}
      <FieldError keys={['avatar_id']} />
    </div>
  )
}

/**
 * The removal's state and steps, kept apart from the row's drawing. `run` is meant to follow
 * `ask(true)`, but doesn't check it.
 */
function useRemoval(ownPhoto: string | null, apply: AvatarRowProps['apply']) {
  const { config, save } = useChatSetup()
  const saved = useSaved()
  const [isAsking, ask] = useState(false)
  const [isDone, showDone] = useBriefly(REMOVED_MS)
  const remove = useAction(
    async () => {
      // The service may answer that it doesn't support removal. If the photo is in use then, the
      // standard avatar is saved instead; if another avatar is already chosen, there is nothing to
      // save.
      const answer = await window.kivo.chatbot.removeAvatar()
      // `save` reports failure by a falsy result, so it is turned into an error here. Without
      // that, `onDone` would show "Removed" although the chat still used the photo.
      if (!answer.supported && config.avatar_id === 'custom' && !(await save({ avatar_id: CHAT_AVATAR_DEFAULT })))
        throw new Error('AVATAR_REMOVE_FAILED')
      return answer
    },
    {
      check: ['receptionist', 'chat'],
      inline: true,
      failure: 'Couldn’t remove the photo. Try again.',
      onDone: (answer) => {
        // With support, the service has already stored the change, so it is applied here and not
        // saved again. The two fields after the spread win over the same ones in `answer.config`.
        // Without support there is no new setup to apply, and the photo is hidden by its address.
        if (answer.supported) apply({ ...answer.config, avatar_id: answer.avatar_id, custom_avatar_url: null })
        else hideAvatar(ownPhoto)
        showDone()
        saved()
      },
    },
  )
  return {
    isAsking,
    ask,
    isDone,
    busy: remove.busy,
    error: remove.error,
    // Closes the question first, so that its Remove link can't be pressed twice while the removal
    // runs.
    run: () => {
      ask(false)
      remove.run()
    },
  }
}
