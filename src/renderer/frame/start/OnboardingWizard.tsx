import { KeyScreen } from '#renderer/frame/unlock/KeyScreen.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

/** The wizard that finds the first number comes later. */
export const OnboardingWizard = ({ onLogout }: { onLogout: () => void }) => (
  <KeyScreen title="Your first number" links={<LinkButton onClick={onLogout}>Sign out</LinkButton>}>
    <p>Not built yet</p>
  </KeyScreen>
)
