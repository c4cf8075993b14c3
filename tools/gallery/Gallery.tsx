/*
 * Puts the chapters on one page under a switch for the appearance and a row of links. The address
 * decides what is drawn: each link sets the "only" parameter, and Gallery filters the chapter list
 * by it on rendering. The appearance is kept outside this component, read through useAppearance
 * and changed through writeAppearance.
 */
import './gallery.css'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { writeAppearance } from '#ui/theme/appearance.ts'
import { useAppearance } from '#ui/theme/useAppearance.ts'

import { ButtonChapter } from './ButtonChapter.tsx'
import { ControlChapter } from './ControlChapter.tsx'
import { IconChapter } from './IconChapter.tsx'
import { LoaderChapter } from './LoaderChapter.tsx'
import { LongListChapter } from './LongListChapter.tsx'
import { PageChapter } from './PageChapter.tsx'
import { SpineChapter } from './SpineChapter.tsx'
import { StateChapter } from './StateChapter.tsx'

/**
 * The order here is the order on the page. Each id serves as React key, section id and value in
 * the address, so it has to be unique.
 */
const CHAPTERS = [
  { id: 'buttons', title: 'Buttons and fields', Chapter: ButtonChapter },
  { id: 'controls', title: 'Controls', Chapter: ControlChapter },
  { id: 'pages', title: 'Pages', Chapter: PageChapter },
  { id: 'spine', title: 'Spine', Chapter: SpineChapter },
  { id: 'states', title: 'States and moments', Chapter: StateChapter },
  { id: 'icons', title: 'Icons', Chapter: IconChapter },
  { id: 'loaders', title: 'Loaders', Chapter: LoaderChapter },
  { id: 'long', title: 'A long list', Chapter: LongListChapter },
]

/**
 * The literal types survive through as const; plain strings would be wider than these three
 * values.
 */
const LOOKS = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
] as const

export function Gallery() {
  const wanted = new URLSearchParams(location.search).get('only')
  // With no chapter named, all but the long list are drawn. "?only=long" draws that list alone,
  // and an unknown id leaves just the header.
  const shown = CHAPTERS.filter(({ id }) => (wanted ? id === wanted : id !== 'long'))
  return (
    <main className="gallery">
      <header>
        <h1>Kivo gallery</h1>
        <SegmentedControl aria-label="Appearance" options={LOOKS} value={useAppearance()} onChange={writeAppearance} />
        <nav aria-label="Chapters">
          {CHAPTERS.map(({ id, title }) => (
            <a key={id} className="kivo-link" href={`?only=${id}`}>
              {title}
            </a>
          ))}
        </nav>
      </header>
      {shown.map(({ id, title, Chapter }) => (
        <section key={id} id={id} className="gallery-chapter" aria-label={title}>
          <h2>{title}</h2>
          <Chapter />
        </section>
      ))}
    </main>
  )
}
