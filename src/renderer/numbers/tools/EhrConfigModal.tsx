/*
 * Asks which records systems a practice uses and saves the answer as one string through
 * saveBusinessInfo. The picked values and the free name are kept apart until submit, when
 * interestOf joins them. A successful save sets the sent flag, which swaps the form for a
 * thank-you and the submit action for a Close button.
 */
import './ehr.css'
import { Button, Input } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { UNSURE_SAVE } from '#renderer/lineDialogs/unsureSave.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { dots } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

/**
 * The values are joined with commas when saved, so none may contain one. "other" is special:
 * interestOf and the free-text field both test for that exact value.
 */
const EHR_OPTIONS = [
  { value: 'simplepractice', label: 'SimplePractice' },
  { value: 'theranest', label: 'TheraNest' },
  { value: 'therapynotes', label: 'TherapyNotes' },
  { value: 'jane', label: 'Jane App' },
  { value: 'valant', label: 'Valant' },
  { value: 'kareo', label: 'Kareo / Tebra' },
  { value: 'athenahealth', label: 'athenahealth' },
  { value: 'drchrono', label: 'DrChrono' },
  { value: 'other', label: 'Other' },
]

/** "jane,other:My system": a named "other" goes last. */
function interestOf(chosen: readonly string[], other: string): string {
  const name = other.trim()
  // A blank name leaves a plain "other" where it was picked. A name typed before "other" was
  // unpicked again is ignored, although the field's state still holds it.
  if (!name || !chosen.includes('other')) return chosen.join(',')
  // With "other" picked before "jane" and " My system " typed, this gives "jane,other:My system".
  return [...chosen.filter((value) => value !== 'other'), `other:${name}`].join(',')
}

interface EhrConfigModalProps {
  /**
   * Null closes the dialog. The line only feeds the title; the saved answer doesn't mention it.
   */
  line: { display_name: string; telnyx_number: string } | null
  onClose: () => void
}

/** Asks which records system the practice uses; none can be connected yet. The thanks stay until the page is left. */
export function EhrConfigModal({ line, onClose }: EhrConfigModalProps) {
  const toast = useToast()
  // Picks are in the order they were clicked. They belong to this component and not to the
  // dialog's content, so closing the dialog by way of a null line doesn't reset them while the
  // component stays mounted.
  const [chosen, setChosen] = useState<readonly string[]>([])
  const [other, setOther] = useState('')
  const [sent, setSent] = useState(false)
  const submit = useAction(() => window.kivo.lines.saveBusinessInfo({ ehr_interest: interestOf(chosen, other) }), {
    check: null,
    inline: true,
    failure: 'Failed to save — please try again',
    codes: UNSURE_SAVE,
    // Nothing here sets the flag back to false, so opening the dialog for another line shows the
    // thanks again as long as the component is mounted.
    onDone() {
      setSent(true)
      toast.success("Thank you! We'll prioritize based on user feedback.")
    },
  })
  // Picking adds at the end and picking again removes, so no value appears twice. Clicking jane,
  // valant and jane leaves only valant.
  const toggle = (value: string) =>
    setChosen(chosen.includes(value) ? chosen.filter((one) => one !== value) : [...chosen, value])

  // Exactly one of footer and action is passed, depending on whether the answer was sent.
  // Submitting needs at least one pick, but "other" counts even without a name.
  return (
    <Dialog
      open={line !== null}
      title={
        <>
          EHR Integration
          <span className="kivo-text-quiet kivo-ehr__line">
            {line && dots(line.display_name, formatPhone(line.telnyx_number))}
          </span>
        </>
      }
      centered
      onClose={onClose}
      busy={submit.busy}
      error={submit.error}
      {...(sent
        ? { footer: <Button onClick={onClose}>Close</Button> }
        : { action: { label: 'Submit interest', disabled: chosen.length === 0, onClick: submit.run } })}
    >
      {sent ? (
        <div className="kivo-ehr__thanks">
          <CheckIcon size={40} />
          <strong>Thank you!</strong>
          <p>We're building EHR integrations based on what our users need most. Your feedback helps us prioritize.</p>
        </div>
      ) : (
        <div className="kivo-dialog__scroll">
          <Fields>
            <Banner tone="info" title="Coming soon">
              We're building EHR integrations, designed with HIPAA in mind, that will let Kivo look up callers, sync
              appointments, and create new client records automatically. Each integration needs careful work to keep
              your clients' data safe.
            </Banner>
            <Labelled label="Which EHR does your practice use?">
              <Hint>Select all that apply — this helps us build what you need first.</Hint>
              {EHR_OPTIONS.map(({ value, label }) => (
                <button
                  key={value}
                  type="button"
                  className="kivo-ehr__system"
                  aria-pressed={chosen.includes(value)}
                  onClick={() => toggle(value)}
                >
                  {label}
                  {chosen.includes(value) && <CheckIcon size={16} />}
                </button>
              ))}
            </Labelled>
            {chosen.includes('other') && (
              <Input
                aria-label="Which EHR?"
                placeholder="Which EHR?"
                value={other}
                onChange={({ target }) => setOther(target.value)}
              />
            )}
          </Fields>
        </div>
      )}
    </Dialog>
  )
}
