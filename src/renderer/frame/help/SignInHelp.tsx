/*
 * Puts a help link on the sign-in screens that opens a small card with the support address, a mail
 * link and the diagnostics to copy. SignInHelp owns opening and closing, and HelpCard owns the
 * actions.
 */
import { useEffect, useRef, useState } from 'react'

import './signInHelp.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { CopiedPreview } from './CopiedPreview.tsx'
import { SIGN_IN_HELP_COPY, SUPPORT_COPY } from './helpCopy.ts'
import { SupportAddress } from './SupportAddress.tsx'
import { useSupportActions } from './useSupportActions.ts'

/** Contact with support for someone who can't sign in. `up` opens the card above the link. */
export function SignInHelp({ up = false }: { up?: boolean }) {
  const [open, setOpen] = useState(false)
  // Surrounds both the link and the card, so a press on either counts as inside.
  const place = useRef<HTMLSpanElement>(null)

  useEffect(() => {
    // The document listeners exist only while the card is open; the cleanup removes them when it
    // closes or unmounts.
    if (!open) return
    const onPress = (event: MouseEvent) => {
      // Without the link inside `place`, pressing it would close the card here and the click that
      // follows would open it again.
      if (event.target instanceof Node && !place.current?.contains(event.target)) setOpen(false)
    }
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      setOpen(false)
      // The first button in `place` is the link, since the card comes after it. Focus returns
      // there because the card that may have held it is about to go.
      place.current?.querySelector('button')?.focus()
    }
    document.addEventListener('mousedown', onPress)
    document.addEventListener('keydown', onKey)
    return () => {
      document.removeEventListener('mousedown', onPress)
      document.removeEventListener('keydown', onKey)
    }
  }, [open])

  return (
    <span ref={place} className="kivo-sign-in-help">
      <ActionButton look="quiet" aria-expanded={open} aria-haspopup="dialog" onClick={() => setOpen(!open)}>
        {SIGN_IN_HELP_COPY.link}
      </ActionButton>
      {open && <HelpCard up={up} />}
    </span>
  )
}

/**
 * A component of its own, so its copy state and error last only as long as the card is open.
 */
function HelpCard({ up }: { up: boolean }) {
  const { copy, copyAddress, write, copied, addressCopied, lastCopied, error } = useSupportActions()
  return (
    <div
      className={cx('kivo-text-quiet kivo-sign-in-help__card', up && 'kivo-sign-in-help__card--up')}
      role="dialog"
      aria-label={SIGN_IN_HELP_COPY.title}
    >
      <p className="kivo-sign-in-help__title">{SIGN_IN_HELP_COPY.title}</p>
      <p>{SIGN_IN_HELP_COPY.text}</p>
      <SupportAddress onCopy={copyAddress} copied={addressCopied} />
      <div className="kivo-sign-in-help__links">
        <LinkButton onClick={write}>{SUPPORT_COPY.write}</LinkButton>
        <LinkButton onClick={copy}>{copied ? SUPPORT_COPY.copied : SUPPORT_COPY.copyDiagnostics}</LinkButton>
      </div>
      <CopiedPreview lines={lastCopied} />
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}
