// Test files share one document and one clock, so each test takes down what it drew and cached, and sets the clock right.
import { cleanup, configure } from '@testing-library/react'
import { afterEach, vi } from 'vitest'

import { forgetRunningWork } from '#ui/beforeLeaving.ts'

import { resetPage } from './kept/resets.ts'

// A page's first import has to be compiled, which takes seconds on a busy machine.
configure({ asyncUtilTimeout: 15_000 })

afterEach(() => {
  cleanup()
  resetPage()
  forgetRunningWork()
  vi.useRealTimers()
})

// The test DOM lacks the browser's `reportError`. An error reported through it fails the run.
globalThis.reportError ??= (error: unknown) => {
  queueMicrotask(() => {
    throw error
  })
}

// The test DOM is never idle.
window.requestIdleCallback ??= (work) => window.setTimeout(work, 0, { didTimeout: true, timeRemaining: () => 0 })

// The test DOM has no microphones and speakers that could be plugged in.
Object.defineProperty(navigator, 'mediaDevices', { value: new EventTarget(), configurable: true })
