/*
 * Draws the logo with a loader that either works or shows its finished mark, and tells how long
 * the finished form should stay. The timings come from the loader's own definition, so the hold
 * and the drawing keep to the same source.
 */
import './launchScreen.css'
import { KivoLogo } from '#ui/KivoLogo.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { loaders } from '#ui/loaders/loaders.ts'

const LAUNCH_TRACE_SIZE = 48
const { startAtMs, holdMs, reducedHoldMs } = loaders.trace.launchDone

/**
 * Whoever shows the finished screen must time its removal with this.
 */
export const launchDoneHoldMs = (reducedMotion: boolean): number => (reducedMotion ? reducedHoldMs : holdMs)

/** What the window shows while Kivo starts, and for a moment after the keys were opened. */
export const LaunchScreen = ({ done = false }: { done?: boolean }) => (
  <div className="kivo-launch-screen">
    <KivoLogo variant="vertical" className="kivo-launch-screen__logo" />
    <div className="kivo-launch-screen__status">
      <KivoLoader
        variant="trace"
        size={LAUNCH_TRACE_SIZE}
        state={done ? 'done' : 'work'}
        label={done ? 'Your lines are unlocked' : 'Opening Kivo'}
        delay={!done}
        offsetMs={done ? startAtMs : 0}
      />
    </div>
  </div>
)
