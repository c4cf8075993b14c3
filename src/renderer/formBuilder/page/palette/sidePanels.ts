import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { oneOf, recordOf } from '#shared/values/read.ts'

/** Which of the builder's side panels show, in the older panel layout. */
export interface SidePanels {
  left: boolean
  right: boolean
}

export const sidePanels = storedValue('kivo.builder.panels', (stored): SidePanels => {
  const { left, right } = recordOf(stored)
  return { left: left !== false, right: right !== false }
})

/** "done" once the palette's tip was dismissed. */
export const paletteTip = storedValue('kivo.builder.paletteTip', (stored) => oneOf(['done'], stored))
