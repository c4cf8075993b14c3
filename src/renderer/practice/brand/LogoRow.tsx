/*
 * Shows the logo, or the practice's initials without one, and lets it be uploaded, replaced or
 * removed. Both changes run through one action, in which a file means upload and null means
 * remove, so they share a busy state and an error line. The new address, or null after a removal,
 * goes to the parent for the snapshot.
 */
import { useRef } from 'react'

import { RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { readAsBase64 } from '#renderer/data/saving/readAsBase64.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { LOGO_ACCEPT, logoProblem } from '#shared/practice/practiceLogo.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { FileChooser } from '#ui/FileChooser.tsx'
import { UploadIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import { initialsOf } from './brandMark.ts'

interface LogoRowProps {
  name: string
  /**
   * Background of the initials, so it shows only while there is no logo.
   */
  color: string
  url: string | null
  onChanged: (url: string | null) => void
  /** Reads the logo again, after a change whose outcome isn't known. */
  onUnknown: () => unknown
}

/**
 * Checks the file before reading it. A problem is thrown, so it takes the same path as an upload
 * that fails and needs no error state of its own.
 */
async function upload(file: File): Promise<string | null> {
  const problem = logoProblem(file)
  if (problem) throw new Error(problem)
  return (await window.kivo.practice.uploadLogo({ mime: file.type, dataB64: await readAsBase64(file) })).url
}

export function LogoRow({ name, color, url, onChanged, onUnknown }: LogoRowProps) {
  const saved = useSaved()
  // The visible button opens the file chooser by clicking its input through this ref.
  const picker = useRef<HTMLInputElement>(null)
  const change = useAction(
    (file: File | null) => (file ? upload(file) : window.kivo.practice.removeLogo().then(() => null)),
    {
      check: ['account', 'snapshot'],
      inline: true,
      onDone: (next) => {
        onChanged(next)
        saved()
      },
    },
  )
  // Any attempt that doesn't end well leads to a fresh read, since the logo on screen may no
  // longer match the stored one.
  const run = (file: File | null) => void change.attempt(file).then((done) => done || onUnknown())

  return (
    <SettingsRow
      icon={
        url ? (
          <img className="kivo-brand__logo" src={url} alt="Your logo" />
        ) : (
          <span className="kivo-brand__badge" style={{ background: color }} aria-hidden>
            {initialsOf(name)}
          </span>
        )
      }
      label="Logo"
      description={
        <>
          Any shape works, square or wide. PNG or JPG.
          <ErrorLine>{change.error}</ErrorLine>
        </>
      }
      control={
        <RowEnd>
          <LinkButton
            label={url ? 'Replace the logo' : 'Upload a logo'}
            icon={<UploadIcon size={14} />}
            disabled={change.busy}
            onClick={() => picker.current?.click()}
          >
            {change.busy ? 'Working…' : url ? 'Replace' : 'Upload'}
          </LinkButton>
          {url && (
            <LinkButton label="Remove the logo" tone="urgent" disabled={change.busy} onClick={() => run(null)}>
              Remove
            </LinkButton>
          )}
          <FileChooser ref={picker} accept={LOGO_ACCEPT} onChoose={run} />
        </RowEnd>
      }
    />
  )
}
