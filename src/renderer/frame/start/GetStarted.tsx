/*
 * Draws the first page for a signed-out person: branding, two ways to begin, links to the website
 * and the emergency note. It holds no state of its own. A press on a button goes up through
 * onStart, and the caller answers with starting, which marks the button that is at work.
 */
import { SignedOutEmergencyNote } from '#renderer/calls/emergency/SignedOutEmergencyNote.tsx'

import './getStarted.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { SignInHelp } from '#renderer/frame/help/SignInHelp.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { KivoLogo } from '#ui/KivoLogo.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import { AuthSplitLayout } from './AuthSplitLayout.tsx'
import { LeftHere } from './LeftHere.tsx'
import type { SignInAction } from './useSignInFlow.ts'

/**
 * The order here is the order on the page. The const assertion keeps each action and look a
 * literal type, so that onStart and the button accept them without a cast.
 */
const ACTIONS = [
  { action: 'signup', label: "Let's Get Started", look: 'filled' },
  { action: 'signin', label: 'I already have an account', look: 'tinted' },
] as const

const { siteUrl } = kivoConfig
/**
 * Opens a page of the website outside the app. The path is appended as it is, so '/terms' gives
 * siteUrl followed by /terms, and no path gives siteUrl itself. A failed opening is swallowed, and
 * the page stays as it was.
 */
const open = (path = '') => void window.kivo.system.openExternal(siteUrl + path).catch(() => {})

const Branding = () => (
  <>
    <h2 className="kivo-get-started__promise">
      Your practice’s {kivoConfig.practiceScope ? 'calls, texts and forms' : 'calls and texts'}.
      <br />
      One app, built for HIPAA.
    </h2>
    <p>For small healthcare practices.</p>
  </>
)

export interface GetStartedProps {
  /** Whose start is under way. */
  starting: SignInAction | null
  onStart: (action: SignInAction) => void
}

/**
 * While starting is 'signup', that button shows the loader and ignores further presses, but stays
 * focusable because it is marked busy and not disabled. The other button still reports its press,
 * so a person can change to signing in meanwhile.
 */
export const GetStarted = ({ starting, onStart }: GetStartedProps) => (
  <AuthSplitLayout branding={<Branding />}>
    <main className="kivo-get-started">
      <KivoLogo variant="vertical" className="kivo-get-started__logo" />
      <h1 className="kivo-get-started__title">Get started with Kivo</h1>
      <p>Sign in to set up your practice line, or create an account to get started.</p>
      <LeftHere />
      {ACTIONS.map(({ action, label, look }) => (
        <ActionButton
          key={action}
          look={look}
          large
          className="kivo-get-started__button"
          aria-busy={starting === action}
          onClick={() => starting !== action && onStart(action)}
        >
          {starting === action && <KivoLoader size={16} decorative delay={false} className="kivo-ldr--on-fill" />}
          {label}
        </ActionButton>
      ))}
      <LinkButton onClick={() => open()}>{new URL(siteUrl).host}</LinkButton>
      <p className="kivo-get-started__terms">
        By continuing, you agree to the <LinkButton onClick={() => open('/terms')}>Terms of Service</LinkButton> and{' '}
        <LinkButton onClick={() => open('/privacy')}>Privacy Policy</LinkButton>.
      </p>
      <SignInHelp up />
      <SignedOutEmergencyNote />
    </main>
  </AuthSplitLayout>
)
