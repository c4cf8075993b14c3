/*
 * Edits the limits of a file question: how many files, how large and of which types. The controls
 * read the element, with defaults for what is unset, and a change goes straight out as a new spec,
 * so nothing is held in local state. Count and size are patched onto the element, while a tick
 * goes through setFileType, which gets one type and its new state.
 */
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { SelectField, TicksField } from '#ui/panel/PanelFields.tsx'

import { patcherOf, type ElementEditorProps } from './editorProps.ts'
import { FILE_COUNTS, FILE_TYPES, fileTypesOf, MAX_FILE_MB, setFileType } from './questionProperties.ts'

/**
 * Indexes start at 0, so adding 1 gives choices from 1 MB up to and including MAX_FILE_MB.
 */
const SIZES = Array.from({ length: MAX_FILE_MB }, (_, index) => ({ value: index + 1, label: `${index + 1} MB` }))

export function FilesFields(props: ElementEditorProps<ElementOf<'file'>>) {
  const { spec, el, onSpec } = props
  const { accept, max_files = 1, max_size_mb = MAX_FILE_MB } = el
  const patch = patcherOf(props)
  const { on, other } = fileTypesOf(accept)
  // A stored count that isn't a preset is added so that the select can still show it. If the
  // presets were 1, 3 and 5, a stored 4 would give 1, 3, 4, 5, and a stored 3 would add nothing.
  const counts = [...new Set([...FILE_COUNTS, max_files])].toSorted((one, next) => one - next)
  const others = other.length > 0 ? `, and ${other.join(', ')}` : ''
  // Entries in other have no tick to show them, so the hint names them. They also count as a
  // restriction, even when nothing is ticked.
  const allowed = on.length + other.length > 0 ? `Only these${others}.` : 'None ticked: any type.'
  return (
    <>
      <SelectField
        label="How many files"
        options={counts.map((value) => ({ value, label: value === 1 ? '1 file' : `Up to ${value}` }))}
        value={max_files}
        onChange={(count) => patch({ max_files: count })}
      />
      <SelectField
        label="Largest file"
        options={SIZES}
        value={Math.min(max_size_mb, MAX_FILE_MB)}
        onChange={(size) => patch({ max_size_mb: size })}
      />
      <TicksField
        label="File types"
        hint={`${allowed} Files are encrypted before they leave the client’s device.`}
        options={FILE_TYPES}
        ticked={on}
        onChange={(type, ticked) => onSpec(setFileType(spec, el.id, type, ticked))}
      />
    </>
  )
}
