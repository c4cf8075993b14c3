import type { PracticeEntry } from '#renderer/frame/start/decideStart.ts'

export interface PracticePickerProps {
  practices: PracticeEntry[]
  /** The session is in the chosen practice now. */
  onSelect: () => void
  onCancel: () => void
}

export const PracticePicker = ({ practices, onCancel }: PracticePickerProps) => (
  <main>
    {practices.map(({ id, name }) => (
      <p key={id}>{name}: Not built yet</p>
    ))}
    <button type="button" onClick={onCancel}>
      Cancel
    </button>
  </main>
)
