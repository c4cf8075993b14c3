// Stands in for the form's settings until they land.
import type { FormSettingsProps } from './panelProps.ts'

export const FormSettings = ({ sections }: FormSettingsProps) => <p>{sections?.join()}</p>
