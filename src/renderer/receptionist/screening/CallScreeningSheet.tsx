/*
 * Holds the screening settings of one line while they are edited, and switches between the
 * settings and the form for a new category. Both views read `saver.value` and send whole
 * configurations to `saver.change`, so the editor's value is the one to build on, not
 * `state.config`. Closing goes through `close`, which flushes first and stays open if that doesn't
 * succeed.
 */
import { Button } from 'antd'
import { useState } from 'react'

import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { Sheet } from '#renderer/lines/sheets/Sheet.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon, ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AddCategory } from './AddCategory.tsx'
import { ScreeningSettings } from './ScreeningSettings.tsx'
import { useScreeningEditor } from './useScreeningEditor.ts'

/** Decides what new callers are asked before a line rings. */
export function CallScreeningSheet({ line, admin, state, onClose }: PartProps['CallScreeningSheet']) {
  // Kept above both views, so that switching to the form and back doesn't drop changes still
  // waiting to be saved.
  const saver = useScreeningEditor(line.id, state)
  const [isAdding, setAdding] = useState(false)
  // A failed save stays on screen. A second attempt to leave goes through.
  const close = async () => (saver.failure || (await saver.flush())) && onClose()
  const error = saver.failure?.text

  // This early return has to stay below the hooks, which React needs in the same order on each
  // render.
  if (isAdding)
    return (
      <AddCategory
        lineName={line.display_name}
        config={saver.value}
        error={error}
        back={
          <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={() => setAdding(false)}>
            Call screening
          </LinkButton>
        }
        onAdd={(category) => {
          // Built from `saver.value`, so earlier unsaved edits are kept along with the new
          // category, which goes last.
          saver.change({ ...saver.value, categories: [...saver.value.categories, category] })
          setAdding(false)
        }}
        onCancel={() => setAdding(false)}
        onClose={() => void close()}
      />
    )
  return (
    <Sheet
      title="Call screening"
      onClose={() => void close()}
      error={error}
      footerNote={
        <span role="status">{saver.status === 'saved' && <Hint icon={<CheckIcon size={14} />}>Saved</Hint>}</span>
      }
      footerActions={
        <Button type="primary" onClick={() => void close()}>
          Done
        </Button>
      }
    >
      <p>For {nameOfLine(line, 'this line')} when you’re open.</p>
      <ScreeningSettings
        state={{ ...state, config: saver.value }}
        admin={admin}
        onChange={saver.change}
        onAdd={() => setAdding(true)}
        onLeave={onClose}
      />
    </Sheet>
  )
}
