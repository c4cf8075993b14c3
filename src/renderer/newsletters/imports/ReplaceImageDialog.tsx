/*
 * Swaps one image field of an imported design for a picture from the image library, along with its
 * description. The dialog and the picker take turns on screen: choose() asks the library, the
 * pending question makes the component render ImagePicker instead, and the answer brings the
 * dialog back. The component stays mounted through this, so the chosen id and the typed
 * description survive. The design that comes back from the replacement goes to the parent through
 * onReplaced.
 */
import { Input } from 'antd'

import './replaceImage.css'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { useImageLibrary } from '#renderer/email/editor/imageLibrary.ts'
import { ImagePicker } from '#renderer/email/editor/ImagePicker.tsx'
import { EMAIL_IMAGE_WARNING } from '#shared/email/emailImages.ts'
import {
  altTextError,
  IMAGE_ALT_MAX,
  type ImportedDesign,
  type ImportField,
} from '#shared/newsletters/designImports.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { ImageIcon, ImagePlusIcon } from '#ui/icons/icons.ts'

import { fieldLabel } from './importedFields.ts'

interface ReplaceImageDialogProps {
  design: ImportedDesign
  area: ImportField
  onClose: () => void
  onReplaced: (design: ImportedDesign) => void
}

/** Puts a picture of the practice's library in place of one of the design's. */
export function ReplaceImageDialog({ design, area, onClose, onReplaced }: ReplaceImageDialogProps) {
  const { library, load, question, answer } = useImageLibrary(true)
  const [imageId, setImageId] = useState('')
  // Starts from the field's own default, so a description that still fits can be kept or edited.
  const [alt, setAlt] = useState(area.default)
  // Holds back both messages, missing image and bad description, until the first click on Replace
  // image. It stays true afterwards, so they come and go as the user corrects things.
  const [tried, setTried] = useState(false)
  const problem = altTextError(alt)
  // Undefined before a choice, and also when the library's map has no entry for the id. The second
  // case shows 'Image chosen' in place of the preview.
  const chosen = library.images.get(imageId)

  const replacing = useAction(
    () => window.kivo.designImports.replaceImage(design.id, design.version, area.name, imageId, alt),
    {
      check: ['newsletters', 'design'],
      inline: true,
      failure: 'The image didn’t change. Try again.',
      codes: { NOT_SENT: 'You’re offline. Try again when you’re back.' },
      onDone: (result) => onReplaced(result.design),
    },
  )

  async function choose() {
    // A pick that ends without an image leaves the earlier choice and any error as they were.
    const picked = await library.pick(imageId)
    if (!picked) return
    setImageId(picked)
    replacing.clear()
  }
  // The button stays enabled with incomplete input: a click then shows what is missing and sends
  // nothing.
  function replace() {
    setTried(true)
    if (imageId && !problem) replacing.run()
  }

  // This return has to stay below every hook call, because React needs the same hooks in the same
  // order whether the picker or the dialog shows.
  if (question) return <ImagePicker current={question.current} library={load} canManage onClose={answer} />
  return (
    <Dialog
      title={`Replace image: ${fieldLabel(area.name)}`}
      busy={replacing.busy}
      error={replacing.error ?? (tried && !imageId && 'Choose an image first.')}
      action={{ label: 'Replace image', busyLabel: 'Replacing…', onClick: replace }}
      onClose={onClose}
    >
      <div className="kivo-replace-image">
        <Banner tone="attention">{EMAIL_IMAGE_WARNING}</Banner>
        {chosen ? (
          <img src={chosen.url} alt="The chosen image" />
        ) : (
          <p className="kivo-replace-image__none">
            <ImageIcon size={20} />
            {imageId ? 'Image chosen' : 'No new image yet'}
          </p>
        )}
        <div>
          <ActionButton busy={replacing.busy} onClick={() => void choose()}>
            <ImagePlusIcon size={16} />
            {imageId ? 'Choose another image' : 'Choose or upload an image'}
          </ActionButton>
        </div>
        <Field
          label="Description for people who can’t see images (required)"
          announce
          error={tried && problem}
          hint={`Up to ${IMAGE_ALT_MAX} characters. Screen readers read it, and it shows when images are off.`}
        >
          {(control) => (
            <Input
              {...control}
              aria-required
              placeholder="For example: The front door of our office"
              count={{ max: IMAGE_ALT_MAX, strategy: (text) => Array.from(text).length }}
              value={alt}
              onChange={({ target }) => {
                // A new description makes the last failure out of date, so it is cleared with each
                // change.
                setAlt(target.value)
                replacing.clear()
              }}
            />
          )}
        </Field>
      </div>
    </Dialog>
  )
}
