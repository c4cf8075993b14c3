/*
 * Offers support as two settings rows, one for writing or copying the address and one for copying
 * the diagnostics. Both share one useSupportActions, so whichever action fails, its error appears
 * in the same place below.
 */
import './support.css'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import { CopiedPreview } from './CopiedPreview.tsx'
import { SUPPORT_COPY } from './helpCopy.ts'
import { SupportAddress } from './SupportAddress.tsx'
import { useSupportActions } from './useSupportActions.ts'

/** Without `onWrite` the person's mail application opens at once. */
export function SupportRows({ onWrite }: { onWrite?: () => void }) {
  const { copy, copyAddress, write, copied, addressCopied, lastCopied, error } = useSupportActions()
  // The result block is left out until something has been copied or has failed. An earlier copy
  // and a later error can stand there together, because each is drawn by its own condition.
  return (
    <>
      <SettingsRow
        label={SUPPORT_COPY.email}
        description={<SupportAddress onCopy={copyAddress} copied={addressCopied} />}
        control={<LinkButton onClick={onWrite ?? write}>{SUPPORT_COPY.write}</LinkButton>}
      />
      <SettingsRow
        label={SUPPORT_COPY.copyDiagnostics}
        description={SUPPORT_COPY.copyDiagnosticsSub}
        control={<LinkButton onClick={copy}>{copied ? SUPPORT_COPY.copied : SUPPORT_COPY.copy}</LinkButton>}
      />
      {(lastCopied || error) && (
        <div className="kivo-support__result">
          {lastCopied && <p>{SUPPORT_COPY.onClipboard}</p>}
          <CopiedPreview lines={lastCopied} />
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
    </>
  )
}
