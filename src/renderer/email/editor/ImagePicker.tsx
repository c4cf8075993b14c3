/*
 * Shows the image library in a dialog and hands the hash of the chosen image to the caller, or
 * null on cancel. The dialog switches between the grid and an upload view. The caller owns the
 * list: an upload or a removal goes over the bridge first, and then changes that list through its
 * setter, while the selection stays local until it is confirmed. Failures of an upload and of
 * reading the list share the dialog's one error place, the upload's first.
 */
import { Button } from 'antd'

import './imagePicker.css'
import { useRef, useState } from 'react'

import type { Load } from '#renderer/data/reading/useLoad.ts'
import { readAsBase64 } from '#renderer/data/saving/readAsBase64.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import {
  EMAIL_IMAGE_ERRORS,
  EMAIL_IMAGE_MAX_BYTES,
  EMAIL_IMAGE_TYPES,
  EMAIL_IMAGE_WARNING,
  type EmailImage,
} from '#shared/email/emailImages.ts'
import { oneOf } from '#shared/values/read.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { errText } from '#ui/errText.ts'
import { FileChooser } from '#ui/FileChooser.tsx'
import { ChevronLeftIcon, TrashIcon, UploadIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

const REMOVE_TEXT =
  'This image will stop showing in emails already sent. Copies a mail service already saved may still show.'

interface ImagePickerProps {
  /**
   * Hash that is selected at the start. One that isn't in the list, such as an empty string,
   * leaves no image pressed and the confirming button disabled.
   */
  current: string
  library: Pick<Load<EmailImage[]>, 'data' | 'error' | 'set' | 'reload'>
  /**
   * When false, the buttons for uploading and removing aren't drawn; choosing still works.
   */
  canManage: boolean
  /** Null when the person cancels. */
  onClose: (imageId: string | null) => void
}

export function ImagePicker({ current, library, canManage, onClose }: ImagePickerProps) {
  const confirm = useConfirm()
  // Takes `current` at mount alone; a later change of the prop doesn't move the selection.
  const [selected, setSelected] = useState(current)
  const [uploading, setUploading] = useState(false)
  // The default lets the grid code treat an unread list as empty. Where the difference matters,
  // `library.data` is asked instead: "No images yet." must not appear before a read has succeeded.
  const { data: images = [], error, set, reload } = library

  const upload = useAction(uploadImage, {
    check: reload,
    inline: true,
    failure: EMAIL_IMAGE_ERRORS.upload,
    onDone: ({ image }) => {
      // An image that is already in the list moves to the front instead of appearing twice, which
      // would also repeat its React key. With [a, b] in the list, uploading b again gives [b, a].
      set((all) => [image, ...all.filter(({ hash }) => hash !== image.hash)])
      // The others couldn't be read yet, and the new one must not pass for the whole list.
      if (!library.data) void reload()
      // The new image is selected on return to the grid, so it can be used without another click.
      setSelected(image.hash)
      setUploading(false)
    },
  })

  const remove = ({ hash }: EmailImage) =>
    confirm({
      title: 'Remove this image?',
      text: REMOVE_TEXT,
      confirmLabel: 'Remove image',
      danger: true,
      failureText: EMAIL_IMAGE_ERRORS.remove,
      run: async () => {
        try {
          // The list and the selection change after this call has succeeded, so a failed removal
          // leaves the image in the grid unless the reload finds it gone.
          await window.kivo.emailImages.remove(hash)
        } catch (failure) {
          // A colleague may have removed it already.
          void reload()
          // Passed on so that the confirmation learns of the failure, and so that the two updates
          // below are skipped.
          throw failure
        }
        set((all) => all.filter((other) => other.hash !== hash))
        // Compares with the selection at this moment, since the removal took time. Another image
        // stays selected; if the removed one was selected, nothing is, and it can no longer be
        // handed to the caller.
        setSelected((now) => (now === hash ? '' : now))
      },
    })

  return (
    <Dialog
      title={uploading ? 'Upload an image' : 'Choose an image'}
      width={560}
      busy={upload.busy}
      error={
        upload.error ??
        (error && (
          <>
            {errText(error, EMAIL_IMAGE_ERRORS.list)} <LinkButton onClick={() => void reload()}>Load again</LinkButton>
          </>
        ))
      }
      action={{
        label: 'Use this image',
        disabled: uploading || upload.busy || !images.some(({ hash }) => hash === selected),
        // The condition above holds the button back until the selection is in the list, so the
        // caller gets the hash of a listed image.
        onClick: () => onClose(selected),
      }}
      onClose={() => onClose(null)}
    >
      {uploading ? (
        <UploadView
          busy={upload.busy}
          onFile={upload.run}
          onBack={() => {
            // Done on both ways between the views: the upload's error takes precedence over the
            // library's and would otherwise follow the person into the other view.
            upload.clear()
            setUploading(false)
          }}
        />
      ) : (
        <div className="kivo-flow-stack">
          {canManage ? (
            <div>
              <Button
                icon={<UploadIcon size={16} />}
                onClick={() => {
                  upload.clear()
                  setUploading(true)
                }}
              >
                Upload image
              </Button>
            </div>
          ) : (
            <p className="kivo-text-quiet">Only the practice owner or an admin can add images.</p>
          )}
          {images.length === 0 && library.data && <p>No images yet.</p>}
          {images.length > 0 && (
            <ul className="kivo-image-picker__grid" aria-label="Images">
              {images.map((image, place) => (
                <li key={image.hash}>
                  <button
                    type="button"
                    className="kivo-image-picker__image"
                    aria-label={`Image ${place + 1}`}
                    aria-pressed={image.hash === selected}
                    onClick={() => setSelected(image.hash)}
                  >
                    <img src={image.url} alt="" draggable={false} />
                  </button>
                  {canManage && (
                    <ActionButton
                      look="icon"
                      className="kivo-image-picker__remove"
                      aria-label="Remove image"
                      onClick={() => void remove(image)}
                    >
                      <TrashIcon size={16} />
                    </ActionButton>
                  )}
                </li>
              ))}
            </ul>
          )}
        </div>
      )}
    </Dialog>
  )
}

/**
 * Checks the type and then the size before reading, so a refused file is neither encoded nor sent
 * over the bridge. The type is what the browser reports for the file, not the result of looking at
 * its bytes.
 */
async function uploadImage(file: File) {
  if (!oneOf(EMAIL_IMAGE_TYPES, file.type)) throw new Error(EMAIL_IMAGE_ERRORS.type)
  // A file of exactly the maximum size is accepted.
  if (file.size > EMAIL_IMAGE_MAX_BYTES) throw new Error(EMAIL_IMAGE_ERRORS.size)
  return window.kivo.emailImages.upload({ mime: file.type, dataB64: await readAsBase64(file) })
}

interface UploadViewProps {
  busy: boolean
  /**
   * Called with the chosen file before any check of its type or size; `uploadImage` makes those.
   */
  onFile: (file: File) => void
  onBack: () => void
}

/**
 * The visible button stands in for the browser's own file input, which it clicks through the ref.
 * While busy, both buttons are disabled, so a second upload can't start from here and the person
 * can't go back in the middle of one.
 */
function UploadView({ busy, onFile, onBack }: UploadViewProps) {
  const picker = useRef<HTMLInputElement>(null)
  return (
    <div className="kivo-flow-stack">
      <div>
        <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={onBack} disabled={busy}>
          Back
        </LinkButton>
      </div>
      <Banner tone="attention">{EMAIL_IMAGE_WARNING}</Banner>
      <p className="kivo-text-quiet">
        PNG, JPG or WebP, up to 5 MB. Kivo resizes it and removes hidden details such as location.
      </p>
      <div>
        <Button type="primary" icon={<UploadIcon size={16} />} disabled={busy} onClick={() => picker.current?.click()}>
          {busy ? 'Uploading…' : 'Choose a file…'}
        </Button>
        <FileChooser ref={picker} accept={EMAIL_IMAGE_TYPES.join()} onChoose={onFile} />
      </div>
    </div>
  )
}
