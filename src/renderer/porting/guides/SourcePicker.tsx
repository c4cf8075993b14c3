/*
 * Lets the user say which company holds the number, and settles the account variant that goes with
 * that choice. Picking a card calls onChange with the source and the variant from variantOf; the
 * personal or work switch inside the Google Voice card calls the same onChange with the variant
 * chosen there. The parent owns both values.
 */
import './sourcePicker.css'
import { InfoIcon } from '#ui/icons/icons.ts'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { SOURCES, type CarrierDetection, type DetectionNote, type SourceId, type SourceVariant } from './sources.ts'

const ACCOUNTS = [
  { value: 'personal', label: 'Personal' },
  { value: 'workspace', label: 'Work (Google Workspace)' },
] as const

export interface SourcePickerProps {
  value: string | null
  /**
   * Any string is accepted, but in the account switch everything other than 'workspace', null
   * included, shows as personal.
   */
  variant: string | null
  onChange: (source: SourceId, variant: string | null) => void
  detection: CarrierDetection
}

/** Which company has the number now. */
export function SourcePicker({ value, variant, onChange, detection }: SourcePickerProps) {
  // Google Voice starts as personal on each pick, and sources without variants get null. For AT&T
  // and Verizon a detection of that same company wins: if the check found att as 'mobile', picking
  // att passes 'mobile' even when the variant prop says 'landline'. Otherwise the current variant
  // is passed along.
  function variantOf(source: SourceId): string | null {
    if (source === 'google_voice') return 'personal'
    if (source !== 'att' && source !== 'verizon') return null
    return detection.kind === 'company' && detection.source === source ? detection.variant : variant
  }

  // A value that matches no source becomes null, so no card is selected.
  return (
    <RadioCardGroup
      aria-label="Where the number is now"
      value={SOURCES.find(({ id }) => id === value)?.id ?? null}
      onChange={(source) => onChange(source, variantOf(source))}
      options={SOURCES.map(({ id, name, sub }) => ({
        value: id,
        label: <strong>{name}</strong>,
        description: sub,
        details: id === 'google_voice' && id === value && (
          <div className="kivo-source-picker__account">
            <p>Personal or work (Google Workspace)?</p>
            <SegmentedControl<SourceVariant>
              aria-label="Personal or work account"
              options={ACCOUNTS}
              value={variant === 'workspace' ? variant : 'personal'}
              onChange={(chosen) => onChange('google_voice', chosen)}
            />
          </div>
        ),
      }))}
    />
  )
}

/** What the number check found, above the picker. */
export const DetectionLine = ({ note: { lead, strong, rest } }: { note: DetectionNote }) => (
  <p className="kivo-source-picker__found">
    <InfoIcon size={16} />
    <span>
      {lead}
      {strong && <strong>{strong}</strong>}
      {rest}
    </span>
  </p>
)
