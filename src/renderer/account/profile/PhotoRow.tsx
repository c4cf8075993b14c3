/*
 * Uploads, replaces or removes the profile photo and reports the new url to the parent, which owns
 * the one shown here. Choosing a file and pressing Remove both go through run, with a file or
 * null, so one action holds the busy state and the error for both.
 */
import { useRef } from 'react'

import { RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { readAsBase64 } from '#renderer/data/saving/readAsBase64.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { photoProblem, PHOTO_TYPES } from '#shared/account/account.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Avatar } from '#ui/Avatar.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { FileChooser } from '#ui/FileChooser.tsx'
import { UploadIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

interface PhotoRowProps {
  name: string
  url: string | null
  onChanged: (url: string | null) => void
  /** Reads the photo again, after a change whose outcome isn't known. */
  onUnknown: () => unknown
}

/**
 * The type and size are checked before the file is read or sent. A problem is thrown as an error,
 * so nothing is uploaded and the action that called this sees a failure.
 */
async function upload(file: File): Promise<string | null> {
  const problem = photoProblem(file.type, file.size)
  if (problem) throw new Error(problem)
  const { url } = await window.kivo.profile.uploadAvatar({ mime: file.type, dataB64: await readAsBase64(file) })
  tellPages('kivo-session-refresh', null)
  return url
}

export function PhotoRow({ name, url, onChanged, onUnknown }: PhotoRowProps) {
  const saved = useSaved()
  const picker = useRef<HTMLInputElement>(null)
  // Both branches resolve to the photo's next url, and a removal maps its reply to null, so onDone
  // can pass either result on unchanged.
  const change = useAction(
    (file: File | null) => (file ? upload(file) : window.kivo.profile.removeAvatar().then(() => null)),
    {
      check: ['account'],
      inline: true,
      // The key tells the two kinds of run apart: both buttons follow the shared busy state, but
      // only an upload changes the label to 'Uploading…'.
      keyOf: (file) => (file ? 'upload' : 'remove'),
      onDone: (next) => {
        onChanged(next)
        saved()
      },
    },
  )
  // When attempt resolves to something falsy, the parent is asked to read the photo again instead
  // of keeping the url it has.
  const run = (file: File | null) => void change.attempt(file).then((done) => done || onUnknown())

  return (
    <SettingsRow
      label="Profile photo"
      description={
        <>
          Shown in Team chat and on calls.
          <ErrorLine>{change.error}</ErrorLine>
        </>
      }
      control={
        <RowEnd>
          {url && (
            <LinkButton disabled={change.busy} onClick={() => run(null)}>
              Remove
            </LinkButton>
          )}
          <ActionButton busy={change.busy} onClick={() => picker.current?.click()}>
            <UploadIcon size={16} />
            {change.isBusy('upload') ? 'Uploading…' : 'Upload'}
          </ActionButton>
          <FileChooser ref={picker} accept={PHOTO_TYPES.join()} onChoose={run} />
          <Avatar name={name} src={url} size={40} />
        </RowEnd>
      }
    />
  )
}
