/*
 * Draws whatever the icon module exports, first as still samples and then, for icons whose
 * hasAnimation is set, in motion. Both sheets read one list built when the module loads, so an
 * export added to icons.ts appears here without a change.
 */
import { Fragment, useState } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import * as icons from '#ui/icons/icons.ts'

import './icons.css'
import { Specimen } from './Specimen.tsx'

/**
 * Taken without a filter, so each run-time export of icons.ts has to be a component that carries
 * iconId, label and hasAnimation. The iconId is also the React key and must be unique.
 */
const SET = Object.values(icons)

/** Every icon in the sizes that screens use most, outlined and filled: what is uneven stands out. */
function IconSheet() {
  return (
    <div className="gallery-icons">
      {SET.map((Icon) => (
        <figure key={Icon.iconId} title={Icon.label}>
          <Icon size={16} />
          <Icon size={20} />
          <Icon size={24} />
          <Icon size={16} variant="filled" />
          <Icon size={24} variant="filled" />
          <figcaption>{Icon.iconId}</figcaption>
        </figure>
      ))}
    </div>
  )
}

function MotionSheet() {
  // The number is the key of the Fragment below. A click takes it from 0 to 1, React throws the
  // old icons away and mounts new ones, and their animations begin again. The button stands
  // outside the Fragment, so it stays mounted and keeps the focus.
  const [run, setRun] = useState(0)
  return (
    <>
      <ActionButton onClick={() => setRun(run + 1)}>Play again</ActionButton>
      <Fragment key={run}>
        <div className="gallery-icons">
          {SET.filter((Icon) => Icon.hasAnimation).map((Icon) => (
            <figure key={Icon.iconId} title={Icon.label}>
              <Icon size={20} animated />
              <Icon size={48} animated />
              <figcaption>{Icon.iconId}</figcaption>
            </figure>
          ))}
        </div>
      </Fragment>
    </>
  )
}

export function IconChapter() {
  return (
    <>
      <Specimen name={`The set of ${SET.length}`}>
        <IconSheet />
      </Specimen>
      <Specimen name="In motion">
        <MotionSheet />
      </Specimen>
    </>
  )
}
