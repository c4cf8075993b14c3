// What the dialogs of both registrations are made of.
import './registration.css'
import { Button, Input } from 'antd'
import { useId, type ReactNode } from 'react'

import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, type FieldProps } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckCircleIcon } from '#ui/icons/icons.ts'

interface Content {
  children?: ReactNode
}

export interface RegistrationDialogProps extends Content {
  title: string
  width: number
  /** Each view starts at its top. */
  view?: string
  /** The title of the last view, below a check mark. */
  done?: boolean
  busy?: boolean
  /** A stray click beside the dialog must not discard it. */
  typed?: boolean
  onClose: () => void
}

export const RegistrationDialog = ({ title, view, done, typed, children, ...dialog }: RegistrationDialogProps) => (
  <Dialog
    {...dialog}
    centered
    closeOnOutsideClick={!typed}
    title={
      done ? (
        <span className="kivo-registration__done">
          <CheckCircleIcon size={56} />
          {title}
        </span>
      ) : (
        title
      )
    }
  >
    <div key={view} className="kivo-registration" data-done={done}>
      {children}
    </div>
  </Dialog>
)

export const StepTrail = ({ steps, current }: { steps: readonly string[]; current: string }) => (
  <ol className="kivo-text-quiet kivo-registration__steps" aria-label="Steps">
    {steps.map((step) => (
      <li key={step} aria-current={step === current ? 'step' : undefined}>
        {step}
      </li>
    ))}
  </ol>
)

export interface SectionProps extends Content {
  id?: string
  title: string
  note?: ReactNode
}

export const Section = ({ id, title, note, children }: SectionProps) => (
  <section id={id} aria-label={title}>
    <h3>{title}</h3>
    {note && <Hint>{note}</Hint>}
    {children}
  </section>
)

export const Buttons = ({ children }: Content) => <div className="kivo-registration__buttons">{children}</div>

/** What still stops the person, beside the button that it disables. */
export const StillMissing = ({ to, steps, last = ', ' }: { to: string; steps: readonly string[]; last?: string }) =>
  steps.length > 0 && <p className="kivo-text-quiet kivo-registration__missing">{`To ${to}, ${steps.join(last)}.`}</p>

export interface LongTextProps extends Omit<FieldProps, 'children'> {
  value: string
  max: number
  placeholder?: string
  onChange: (text: string) => void
  onBlur: () => void
}

export const LongText = ({ value, max, placeholder, onChange, onBlur, ...field }: LongTextProps) => (
  <Field {...field}>
    {(control) => (
      <Input.TextArea
        {...control}
        autoSize={{ minRows: 2, maxRows: 6 }}
        maxLength={max}
        count={{ show: true }}
        placeholder={placeholder}
        value={value}
        onChange={({ target }) => onChange(target.value)}
        onBlur={onBlur}
      />
    )}
  </Field>
)

/** A text that the service writes, drawn so that nobody takes it for a field. */
export function Passage({
  label,
  hint,
  text,
  loading,
}: {
  label: string
  hint: string
  text: string
  loading: boolean
}) {
  const id = useId()
  return (
    <div role="group" aria-labelledby={id} aria-describedby={`${id}-hint`} aria-busy={loading}>
      <strong id={id}>{label}</strong>
      <Hint id={`${id}-hint`}>{hint}</Hint>
      <blockquote className="kivo-registration__passage">{loading ? 'Loading…' : text}</blockquote>
    </div>
  )
}

export const BusinessUnread = ({ onRetry }: { onRetry: () => void }) => (
  <Banner action="Try again" onAction={onRetry}>
    Couldn't load your saved business details. Please enter them below.
  </Banner>
)

/** After a lost answer, until someone could look whether the registration was submitted and paid. */
export const SubmissionUnsure = ({ busy, onCheck }: { busy: boolean; onCheck: () => void }) => (
  <Banner
    tone="urgent"
    title="Kivo can’t tell whether this was submitted"
    actions={
      <Button loading={busy} onClick={onCheck}>
        Check
      </Button>
    }
  >
    The answer got lost. Check before you pay again.
  </Banner>
)
