import { useAction } from '#renderer/data/useAction.ts'

import { showLineChange } from './useServerLines.ts'

export const useReopen = () =>
  useAction((lineId: string) => window.kivo.lineControls.reopen(lineId), {
    failure: 'Couldn’t open the line. Try again.',
    inline: true,
    keyOf: (lineId) => lineId,
    onDone: (_answer, lineId) => showLineChange(lineId, { closure: null }),
  })
