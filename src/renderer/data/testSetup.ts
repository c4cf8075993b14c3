// Test files share one document, so each test takes down what it drew and cached.
import { cleanup } from '@testing-library/react'
import { afterEach } from 'vitest'

import { resetPage } from './resets.ts'

afterEach(() => {
  cleanup()
  resetPage()
})

// The test DOM lacks the browser's `reportError`. An error reported through it fails the run.
globalThis.reportError ??= (error: unknown) => {
  queueMicrotask(() => {
    throw error
  })
}
