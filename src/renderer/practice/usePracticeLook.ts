import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import { DEFAULT_BRAND_COLOR } from '#shared/practice/brand.ts'
import { poweredByFrom, type PoweredBy } from '#shared/practice/poweredBy.ts'

export interface PracticeLook {
  name: string
  /** The address of the logo. */
  logo: string | null
  /** "#RRGGBB" */
  color: string
  /** Where "Powered by Kivo" shows. */
  poweredBy: PoweredBy
}

const NAMELESS = 'Your practice'

/** How clients see the practice. Until `loaded`, and after a failed read, it is a practice that has chosen nothing. */
export function usePracticeLook(): PracticeLook & { loaded: boolean; failed: boolean; reload: () => Promise<void> } {
  const { data, failed, reload } = useSettingsSnapshot()
  const practice = data?.practice
  return {
    name: usePracticeName() || practice?.organization_name || NAMELESS,
    logo: practice?.organization_logo_url ?? null,
    color: practice?.brand_color ?? DEFAULT_BRAND_COLOR,
    poweredBy: poweredByFrom(practice?.powered_by),
    loaded: data !== undefined,
    failed,
    reload,
  }
}
