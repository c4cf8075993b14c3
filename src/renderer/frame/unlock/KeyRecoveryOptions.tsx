import { useId, useState, type ReactNode } from 'react'

import './keyRecovery.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChevronRightIcon } from '#ui/icons/icons.ts'

import { KEY_RECOVERY_COPY as COPY } from './keyRecoveryCopy.ts'
import { KeysFromOther } from './KeysFromOther.tsx'

export function KeyRecoveryOptions({ onDone, onContinue }: { onDone: () => void; onContinue: () => void }) {
  const [panel, setPanel] = useState<'other' | 'old' | 'continue' | null>(null)
  const toggle = (which: typeof panel) => () => setPanel(panel === which ? null : which)

  return (
    <div className="kivo-key-recovery__options">
      <Option title={COPY.otherTitle} open={panel === 'other'} onToggle={toggle('other')}>
        <KeysFromOther onDone={onDone} />
      </Option>
      <Option title={COPY.oldTitle} open={panel === 'old'} onToggle={toggle('old')}>
        <p>{COPY.oldText}</p>
      </Option>
      <Option title={COPY.continueTitle} open={panel === 'continue'} onToggle={toggle('continue')}>
        <p>{COPY.continueText}</p>
        <ActionButton onClick={onContinue}>{COPY.continueAction}</ActionButton>
      </Option>
    </div>
  )
}

interface OptionProps {
  title: string
  open: boolean
  onToggle: () => void
  children: ReactNode
}

function Option({ title, open, onToggle, children }: OptionProps) {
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
