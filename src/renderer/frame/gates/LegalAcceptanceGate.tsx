/*
 * Draws the terms dialog from what useLegalGate knows: the documents to show, whether they are
 * required or only under review, and how the requests stand. For required documents the footer
 * offers accepting, which needs the tick first, or declining, which goes to onDecline. In a
 * voluntary review the same second button, and closing the dialog, only postpone.
 */
import './legalGate.css'
import { Button, Checkbox } from 'antd'

import { LockEmergency } from '#renderer/calls/emergency/LockEmergency.tsx'
import { useLockCovers } from '#renderer/frame/shell/lockCover.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { DocumentIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import { LEGAL_COPY, LEGAL_TITLES, legalWords } from './legalCopy.ts'
import { useLegalGate } from './useLegalGate.ts'

/** Above every dialog, below the lock screen: nobody accepts terms on a locked computer. */
const LAYER = 1500

export interface LegalAcceptanceGateProps {
  /** Whether 911 can be called from here while the dialog blocks everything else. */
  canCall: boolean
  /**
   * Called only for required documents; a voluntary review ends with gate.postpone and leaves the
   * person signed in.
   */
  onDecline: () => void
  /**
   * Called by useLegalGate, not by the accept button, once nothing required is left. An acceptance
   * made elsewhere therefore leads here too.
   */
  onAccepted: () => void
}

/** Blocks the screens until updated documents are accepted; shows them for a review when someone asks. */
export function LegalAcceptanceGate({ canCall, onDecline, onAccepted }: LegalAcceptanceGateProps) {
  // Has to run while the dialog is closed as well, since it is what finds out that documents are
  // waiting.
  const gate = useLegalGate(onAccepted)
  // A lock closes the dialog without unmounting this component, so the known documents and the
  // tick are still there when the dialog comes back.
  const locked = useLockCovers()
  const { docs, voluntary, busy } = gate
  const words = legalWords(docs)

  const footer = (
    <>
      <div className="kivo-legal-gate__buttons">
        <Button type="text" disabled={busy} onClick={voluntary ? gate.postpone : onDecline}>
          {voluntary ? LEGAL_COPY.notNow : LEGAL_COPY.decline}
        </Button>
        <Button type="primary" disabled={!gate.agreed} loading={busy} onClick={gate.accept}>
          {LEGAL_COPY.accept}
        </Button>
      </div>
      <LockEmergency on={canCall} tone="page" />
    </>
  )

  return (
    <Dialog
      open={docs.length > 0 && !locked}
      title={words.title}
      width={520}
      zIndex={LAYER}
      centered
      className="kivo-legal-gate"
      closeOnOutsideClick={false}
      onClose={voluntary ? gate.postpone : undefined}
      error={gate.error}
      footer={footer}
    >
      <p className="kivo-legal-gate__text">{words.text}</p>
      <ul className="kivo-legal-gate__documents">
        {docs.map((document) => {
          // The status may have no details for a document. Its title comes from LEGAL_TITLES, so
          // the entry still has a name and only the version and summary are left out.
          const about = gate.current[document]
          const title = LEGAL_TITLES[document]
          return (
            <li key={document} className="kivo-text-quiet kivo-legal-gate__document">
              <DocumentIcon size={20} />
              <div className="kivo-legal-gate__about">
                <p className="kivo-legal-gate__title">{title}</p>
                {about && (
                  <p className="kivo-legal-gate__version">
                    Version {about.version}
                    {about.effective_at && ` · effective ${about.effective_at}`}
                  </p>
                )}
                {about?.summary && <p>{about.summary}</p>}
                <span className="kivo-flow-row">
                  <LinkButton disabled={document === 'baa' && gate.openingBaa} onClick={() => gate.read(document)}>
                    Read the full {title}
                  </LinkButton>
                  {document === 'baa' && gate.openingBaa && <KivoLoader size={16} delay={false} label="Opening" />}
                </span>
              </div>
            </li>
          )
        })}
      </ul>
      <Checkbox checked={gate.agreed} disabled={busy} onChange={(event) => gate.setAgreed(event.target.checked)}>
        {words.agreement}
      </Checkbox>
    </Dialog>
  )
}
