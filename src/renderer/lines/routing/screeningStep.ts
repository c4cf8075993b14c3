import type { ScreeningConfig, ScreeningState } from '#shared/calls/callScreening.ts'

export type ScreeningChoice = ScreeningConfig['basic']['method'] | 'ai'

export const CHOICE_SHORT: Record<ScreeningChoice, string> = {
  press_1: 'Press 1 to connect',
  say_name: 'Say your name',
  ai: 'AI screening',
}

export const SCREEN_STEP = { title: 'Screen unknown callers', sub: 'Known numbers ring straight through' }

export const choiceOf = ({ mode, basic }: ScreeningConfig): ScreeningChoice => (mode === 'ai' ? 'ai' : basic.method)

/** Screening as a step of a call. An older service has only one way to screen. */
export const stepTitle = ({ config, modes }: ScreeningState): string =>
  modes ? `${SCREEN_STEP.title} · ${CHOICE_SHORT[choiceOf(config)]}` : SCREEN_STEP.title
