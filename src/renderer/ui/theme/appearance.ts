/*
 * Keeps the chosen look in localStorage and announces each write on `window`, so that listeners
 * follow without reading storage again. Whatever comes back from storage or an event passes
 * `choiceOf` first, and an unknown stored value reads as "system". That choice stays unresolved
 * until `resolveScheme` turns it into light or dark.
 */
import type { ColorScheme } from './palette.ts'

export const APPEARANCE_KEY = 'kivo.appearance'
const APPEARANCE_EVENT = 'kivo:appearance'

const CHOICES = ['system', 'light', 'dark'] as const
export type AppearanceChoice = (typeof CHOICES)[number]

const choiceOf = (value: unknown): AppearanceChoice | undefined => CHOICES.find((choice) => choice === value)

export function readAppearance(): AppearanceChoice {
  try {
    return choiceOf(localStorage.getItem(APPEARANCE_KEY)) ?? 'system'
  } catch {
    return 'system'
  }
}

export function writeAppearance(choice: AppearanceChoice): void {
  try {
    localStorage.setItem(APPEARANCE_KEY, choice)
  } catch {
    // Without storage the look still holds for this run.
  }
  // Sent even when storage has refused. The browser's own `storage` event doesn't reach the window
  // that wrote.
  window.dispatchEvent(new CustomEvent(APPEARANCE_EVENT, { detail: choice }))
}

export function onAppearanceChange(listener: (choice: AppearanceChoice) => void): () => void {
  const hear = (event: Event) => {
    const choice = event instanceof CustomEvent && choiceOf(event.detail)
    if (choice) listener(choice)
  }
  window.addEventListener(APPEARANCE_EVENT, hear)
  return () => window.removeEventListener(APPEARANCE_EVENT, hear)
}

export function resolveScheme(choice: AppearanceChoice, systemDark: boolean): ColorScheme {
  if (choice !== 'system') return choice
  return systemDark ? 'dark' : 'light'
}
