/*
 * Draws the footer as a locked, focusable section with a reason and optional content. LockedFooter
 * fills that section from a loaded footer, or with a status line while there is none.
 * ImportedNewsletterEditor uses FooterSection alone, with a reason of its own.
 */
import './lockedFooter.css'
import { useId, type ReactNode } from 'react'

import type { FooterView } from '#shared/newsletters/newsletters.ts'
import { LockIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import {
  FOOTER_ADD_ADDRESS,
  FOOTER_LABEL,
  FOOTER_LOADING,
  FOOTER_NO_ADDRESS,
  FOOTER_UNKNOWN,
  FOOTER_WHY,
} from './newsletterWords.ts'

/** What the service adds below every newsletter. */
export function FooterSection({ why, children }: { why: string; children?: ReactNode }) {
  // Both ids derive from this one, so two sections on a page can't mix up their labels.
  const id = useId()
  return (
    <section
      className="kivo-text-quiet kivo-locked-footer"
      tabIndex={0}
      aria-labelledby={`${id}-label`}
      aria-describedby={`${id}-why`}
    >
      <h3 id={`${id}-label`}>
        <LockIcon size={14} />
        {FOOTER_LABEL}
      </h3>
      <p id={`${id}-why`}>{why}</p>
      {children}
    </section>
  )
}

interface LockedFooterProps {
  /**
   * Null covers both loading and a failed load; `failed` is read only then.
   */
  footer: FooterView | null
  failed: boolean
  /**
   * Offered only when postalAddress is null or undefined; an empty string would show as it is.
   */
  onAddAddress: () => void
}

export const LockedFooter = ({ footer, failed, onAddAddress }: LockedFooterProps) => (
  <FooterSection why={FOOTER_WHY}>
    {footer ? (
      <>
        <p>{footer.practiceName}</p>
        <p>
          {footer.postalAddress ?? (
            <>
              <LinkButton onClick={onAddAddress}>{FOOTER_ADD_ADDRESS}</LinkButton> {FOOTER_NO_ADDRESS}
            </>
          )}
        </p>
        <p>{footer.reasonLine}</p>
        <p>{footer.links.join(' · ')}</p>
      </>
    ) : (
      <p role="status">{failed ? FOOTER_UNKNOWN : FOOTER_LOADING}</p>
    )}
  </FooterSection>
)
