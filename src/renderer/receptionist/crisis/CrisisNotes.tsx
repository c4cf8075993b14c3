import { Banner } from '#ui/Banner.tsx'
import { Hint } from '#ui/Hint.tsx'

/** What holds for every crisis setting, in both builds. */
export const CrisisNotes = ({ testNumber }: { testNumber: boolean }) => (
  <>
    <Hint>This applies to the calls that the AI receptionist or call screening answers.</Hint>
    <Hint>Alerts reach you only where Kivo is open. To be called at other times, put yourself on call.</Hint>
    {testNumber && <Banner tone="info">This environment uses a test number instead of 988.</Banner>}
  </>
)
