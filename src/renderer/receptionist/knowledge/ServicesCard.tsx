/*
 * Shows three free texts about the practice, as plain rows to those who may only read and as text
 * areas to those who may edit. There is no save button: each edit goes to useSaver, which holds
 * the typed texts and calls save. There changesIn reduces them to what differs from the stored
 * texts before anything is sent. A failure is reported through onError, and thrown on to useSaver
 * only if the service didn't refuse the texts.
 */
import { Input } from 'antd'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { failureOf } from '#renderer/data/reading/failure.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { Field, Fields } from '#ui/Field.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { changesIn, textsOf, type ServiceTexts } from './serviceTexts.ts'
import type { SaveOutcome } from './useKnowledge.ts'

/**
 * Each name is also the key under which the text is read from value and written back, so the "as
 * const" below is needed to keep it from widening to string.
 */
const FIELDS = [
  {
    name: 'services',
    label: 'Services',
    placeholder: 'e.g. Individual therapy, couples counseling, teens',
    hint: 'Separate them with commas.',
    rows: { minRows: 1, maxRows: 4 },
  },
  {
    name: 'insurance',
    label: 'Insurance accepted',
    placeholder: 'e.g. Aetna, Blue Cross Blue Shield, self-pay',
    hint: '',
    rows: { minRows: 1, maxRows: 4 },
  },
  {
    name: 'other',
    label: 'Anything else people often ask',
    placeholder: 'e.g. parking, telehealth, first-visit length',
    hint: '',
    rows: { minRows: 2, maxRows: 6 },
  },
] as const

/**
 * Applies to the "other" field alone; the first two get no maxLength.
 */
const OTHER_MAX = 10_000
const TITLE = 'About your services'

interface ServicesCardProps {
  /** As the service has it. */
  stored: PracticeKnowledge
  canEdit: boolean
  save: (changes: PracticeKnowledge) => Promise<SaveOutcome>
  onError: (text: string) => void
}

/**
 * Two components instead of one with a condition inside, so that useSaver runs only for editors
 * and no hook is called conditionally.
 */
export const ServicesCard = (props: ServicesCardProps) =>
  props.canEdit ? <EditedServices {...props} /> : <ReadServices {...textsOf(props.stored)} />

/**
 * Text of nothing but spaces counts as not added.
 */
const ReadServices = ({ services, insurance, other }: ServiceTexts) => (
  <SettingsSection title={TITLE}>
    <SettingsRow label="Services" description={services.trim() || 'Not added yet'} />
    <SettingsRow label="Insurance accepted" description={insurance.trim() || 'Not added yet'} />
    <SettingsRow label="Anything else" description={other.trim() || 'Not added yet'} />
  </SettingsSection>
)

function EditedServices({ stored, save, onError }: ServicesCardProps) {
  // Serves twice: as the saved value for useSaver and as the base that changesIn compares with.
  const texts = textsOf(stored)
  const { value, change } = useSaver<ServiceTexts>({
    name: 'What Kivo knows',
    key: 'receptionist/services',
    saved: texts,
    // Returning normally means the texts are settled, and throwing means they are not. If
    // changesIn finds nothing, as when a word is typed and deleted again, no request goes out and
    // it counts as saved.
    save: async (typed) => {
      const changes = changesIn(typed, texts)
      const outcome = Object.keys(changes).length > 0 ? await save(changes) : { ok: true as const }
      if (outcome.ok) return
      onError(outcome.message)
      // What the service refuses gives way to what it has. What never reached it stays, and goes with the next edit.
      if (failureOf(outcome.error).kind !== 'refused') throw outcome.error
    },
  })
  return (
    <SettingsSection title={TITLE}>
      <CardBody>
        <Fields>
          {FIELDS.map(({ name, label, placeholder, hint, rows }) => (
            <Field key={name} label={label} hint={hint}>
              {(control) => (
                <Input.TextArea
                  {...control}
                  autoSize={rows}
                  placeholder={placeholder}
                  maxLength={name === 'other' ? OTHER_MAX : undefined}
                  value={value[name]}
                  onChange={({ target }) => change({ ...value, [name]: target.value })}
                />
              )}
            </Field>
          ))}
        </Fields>
      </CardBody>
    </SettingsSection>
  )
}
