import { callEmergencyFrom } from '#renderer/calls/emergency/placeEmergencyCall.ts'
import { usePlaceCall } from '#renderer/calls/place/usePlaceCall.ts'
import { emergencyCodeOf } from '#shared/clients/phone.ts'
import { Banner } from '#ui/Banner.tsx'

export interface EmergencyTextBannerProps {
  text: string
  /** The number that can't be texted. Unless it is an emergency code, the banner offers 911. */
  phone?: string | undefined
  /** The line to call from; without one there is no action. */
  lineId: string | undefined
}

/** Says that an emergency number can't be texted, and offers the call instead. */
export function EmergencyTextBanner({ text, phone = '', lineId }: EmergencyTextBannerProps) {
  const place = usePlaceCall()
  const code = emergencyCodeOf(phone) ?? '911'
  return (
    <Banner
      tone="urgent"
      action={lineId && `Call ${code}`}
      onAction={() => void place(callEmergencyFrom(lineId ?? null, code))}
    >
      {text}
    </Banner>
  )
}
