/*
 * Shows the configured support address beside a copy link; the caller does the copying and owns
 * `copied`, so the label changes only when that flag does.
 */
import './support.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { SUPPORT_COPY } from './helpCopy.ts'

export interface SupportAddressProps {
  onCopy: () => void
  copied: boolean
}

export const SupportAddress = ({ onCopy, copied }: SupportAddressProps) => (
  <span className="kivo-support__address">
    <span role="group" aria-label="Support email address">
      {kivoConfig.supportEmail}
    </span>
    <LinkButton onClick={onCopy}>{copied ? SUPPORT_COPY.copied : SUPPORT_COPY.copy}</LinkButton>
  </span>
)
