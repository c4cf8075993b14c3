/*
 * Draws a link as a QR code twice: a small SVG to look at and a large hidden canvas to save. The
 * download reads the canvas as a PNG and hands it to the bridge, which answers whether a file was
 * saved. Both codes get the same link and look, so the picture on screen and the file hold the
 * same content.
 */
import { QRCode } from 'antd'
import { useRef } from 'react'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { DownloadIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/** The margin that the standard asks for, in modules. Without it, a code on a dark ground can't be read. */
const QUIET_ZONE = 4
/**
 * Shared by both codes. The colors are fixed rather than taken from the app's theme, so the code
 * stays dark on light.
 */
const LOOK = { bordered: false, color: '#000000', bgColor: '#ffffff', marginSize: QUIET_ZONE } as const
/** The bridge takes no longer name, and the file's is shorter still. */
const MAX_NAME = 120

export function FormQrCode({ url, name }: { url: string; name: string }) {
  const printed = useRef<HTMLDivElement>(null)
  const [isSaved, setSaved] = useState(false)
  const save = useAction(
    () => {
      // An SVG has no toDataURL, which is why the hidden code is drawn as a canvas.
      const dataUrl = printed.current?.querySelector('canvas')?.toDataURL('image/png') ?? ''
      // Cuts the name before the fallback, so a form without a name is saved as 'form'.
      return window.kivo.forms.saveQrPng({ name: name.slice(0, MAX_NAME) || 'form', dataUrl })
    },
    { check: null, inline: true, onDone: ({ saved }) => setSaved(saved) },
  )

  return (
    <div className="kivo-share-dialog__code">
      <div aria-hidden>
        <QRCode {...LOOK} type="svg" size={112} value={url} />
      </div>
      <div>
        <p>Clients can scan this with a phone camera to open the form. Print it or show it at the front desk.</p>
        <LinkButton icon={<DownloadIcon size={16} />} disabled={save.busy} onClick={save.run}>
          {isSaved && !save.error ? 'Saved' : 'Download PNG'}
        </LinkButton>
        {save.error && <ErrorLine>Couldn’t save the image. Try again.</ErrorLine>}
      </div>
      <div ref={printed} hidden>
        <QRCode {...LOOK} type="canvas" size={1024} value={url} />
      </div>
    </div>
  )
}
