import './verificationCode.css'
import { spacedCode } from '#shared/account/devices.ts'

/** The code that the waiting device shows too; read aloud digit by digit. */
export const VerificationCode = ({ code }: { code: string }) => (
  <span className="kivo-verification-code" role="img" aria-label={`Code ${code.split('').join(' ')}`}>
    {spacedCode(code)}
  </span>
)
