/*
 * Lists the ways to go on when the keys can't be opened: ask another device, enter an older
 * password, continue without them, or begin anew. Each sits in an Option that folds open, and one
 * state value says which is open. Whatever brings usable keys ends in onDone, while going on
 * without them ends in onContinue.
 */
import { useId, useState, type ReactNode } from 'react'

import './keyRecovery.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { ChevronRightIcon } from '#ui/icons/icons.ts'

import { KEY_RECOVERY_COPY as COPY } from './keyRecoveryCopy.ts'
import { KeysFromOther } from './KeysFromOther.tsx'
import { OldPasswordDialog } from './OldPasswordDialog.tsx'

export interface KeyRecoveryOptionsProps {
  /** False if the account surely has no recovery code that could help. */
  mayHaveCode: boolean
  onDone: () => void
  onContinue: () => void
}

export function KeyRecoveryOptions({ mayHaveCode, onDone, onContinue }: KeyRecoveryOptionsProps) {
  // One value for all options keeps at most one open. With 'old' open, a click on 'other' sets
  // 'other'; a second click on it sets null. A closed option unmounts its content, which also
  // makes KeysFromOther withdraw its request.
  const [panel, setPanel] = useState<'other' | 'old' | 'continue' | 'anew' | null>(null)
  // Apart from panel, because opening the option only explains it. The dialog mounts when the
  // button is pressed, and a password typed there is gone once it closes.
  const [asksOld, setAsksOld] = useState(false)
  const toggle = (which: typeof panel) => () => setPanel(panel === which ? null : which)

  return (
    <div className="kivo-key-recovery__options">
      <Option title={COPY.otherTitle} open={panel === 'other'} onToggle={toggle('other')}>
        <KeysFromOther onDone={onDone} />
      </Option>
      <Option title={COPY.oldTitle} open={panel === 'old'} onToggle={toggle('old')}>
        <p>{COPY.oldText}</p>
        <ActionButton onClick={() => setAsksOld(true)}>{COPY.oldAction}</ActionButton>
        {asksOld && <OldPasswordDialog onDone={onDone} onClose={() => setAsksOld(false)} />}
      </Option>
      <Option title={COPY.continueTitle} open={panel === 'continue'} onToggle={toggle('continue')}>
        <p>{COPY.continueText}</p>
        <ActionButton onClick={onContinue}>{COPY.continueAction}</ActionButton>
      </Option>
      <Option title={COPY.anewTitle} open={panel === 'anew'} onToggle={toggle('anew')}>
        <StartAnew mayHaveCode={mayHaveCode} onDone={onDone} />
      </Option>
    </div>
  )
}

function StartAnew({ mayHaveCode, onDone }: Pick<KeyRecoveryOptionsProps, 'mayHaveCode' | 'onDone'>) {
  const confirm = useConfirm()
  // Runs only from ask, after the person has agreed to the warnings.
  const begin = useAction(() => window.kivo.lineKeys.beginAnew(), {
    check: null,
    inline: true,
    codes: COPY.anewFailures,
    onDone,
  })
  async function ask() {
    // Conditions that don't hold leave a falsy entry, which the filter drops. With mayHaveCode
    // false and no practiceScope, only anewLocked remains. The text doubles as the React key, so
    // the warnings must differ from each other.
    const warnings = [mayHaveCode && COPY.anewCode, COPY.anewLocked, kivoConfig.practiceScope && COPY.anewForms]
    const text = warnings.filter(Boolean).map((warning) => <p key={String(warning)}>{warning}</p>)
    if (await confirm({ title: COPY.anewQuestion, text, confirmLabel: COPY.anewTitle, danger: true })) begin.run()
  }
  return (
    <>
      <p>{COPY.anewText}</p>
      <ActionButton busy={begin.busy} onClick={() => void ask()}>
        {COPY.anewTitle}
      </ActionButton>
      <ErrorLine>{begin.error}</ErrorLine>
    </>
  )
}

interface OptionProps {
  title: string
  open: boolean
  onToggle: () => void
  children: ReactNode
}

function Option({ title, open, onToggle, children }: OptionProps) {
  // Ties the button to the body it opens. The body isn't in the page while closed, so
  // aria-controls is set only when open and never points at a missing element.
  const id = useId()
  return (
    <section className="kivo-key-recovery__option">
      <button
        type="button"
        className="kivo-key-recovery__head"
        aria-expanded={open}
        {...(open ? { 'aria-controls': id } : {})}
        onClick={onToggle}
      >
        {title}
        <ChevronRightIcon size={16} className="kivo-key-recovery__chevron" />
      </button>
      {open && (
        <div id={id} className="kivo-key-recovery__body">
          {children}
        </div>
      )}
    </section>
  )
}
