/*
 * Offers the types of practice as a set of cards and hands the chosen one to its caller. It
 * remembers no choice itself; the icon table is shared with the review form, which shows the same
 * icon beside the chosen type.
 */
import './specialtyPicker.css'
import { PRACTICE_SPECIALTIES, SPECIALTY_LABELS, type PracticeSpecialty } from '#shared/practice/businessDetails.ts'
import {
  HomeIcon,
  SettingsIcon,
  SpecialtyChiroIcon,
  SpecialtyMedicalIcon,
  SpecialtySpaIcon,
  SpecialtyTherapyIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'

/**
 * The Record type makes the compiler demand an icon for every specialty, so adding a specialty
 * without one fails the type check.
 */
export const SPECIALTY_ICONS: Readonly<Record<PracticeSpecialty, KivoIcon>> = {
  therapy: SpecialtyTherapyIcon,
  medical: SpecialtyMedicalIcon,
  chiro: SpecialtyChiroIcon,
  medspa: SpecialtySpaIcon,
  home_care: HomeIcon,
  custom: SettingsIcon,
}

export const SpecialtyPicker = ({ onPick }: { onPick: (specialty: PracticeSpecialty) => void }) => (
  <>
    <p>Choose the option that best describes your practice.</p>
    <div className="kivo-specialty-picker">
      {PRACTICE_SPECIALTIES.map((specialty) => {
        const Icon = SPECIALTY_ICONS[specialty]
        const { label, subtitle } = SPECIALTY_LABELS[specialty]
        // The explicit type keeps a click from submitting an enclosing form, which is what a plain
        // HTML button does by default.
        return (
          <button
            key={specialty}
            type="button"
            className="kivo-specialty-picker__card"
            onClick={() => onPick(specialty)}
          >
            <Icon size={18} />
            <span>
              <strong>{label}</strong>
              <small>{subtitle}</small>
            </span>
          </button>
        )
      })}
    </div>
  </>
)
