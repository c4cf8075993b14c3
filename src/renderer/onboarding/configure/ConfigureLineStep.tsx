import { Button } from 'antd'

export interface ConfigureLineStepProps {
  lineId: string
  /** E.164 */
  lineNumber: string
  practiceName: string
  onFinish: () => void
}

/** The features are set up from the line's own pages until their cards are here. */
export const ConfigureLineStep = ({ onFinish }: ConfigureLineStepProps) => (
  <Button type="primary" size="large" onClick={onFinish}>
    Finish Setup
  </Button>
)
