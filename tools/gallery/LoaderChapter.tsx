/*
 * Lays out the loaders, the progress displays, the logo and antd's own busy controls as fixed
 * samples. The values are constants and this module keeps no state, so a bar stays where its
 * numbers put it while the page is open. Each group goes through Specimen, which draws it once in
 * light and once in dark.
 */
import { Button, Select, Spin } from 'antd'

import { KivoLogo } from '#ui/KivoLogo.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { KivoProgress } from '#ui/loaders/KivoProgress.tsx'
import { KivoProgressRing } from '#ui/loaders/KivoProgressRing.tsx'

import { Specimen } from './Specimen.tsx'

/**
 * A size is also the React key within its row, so a list may not name the same size twice. Loaders
 * with `still` stand beside moving ones of the same size, 72 for the done and retry traces for
 * example, so that the two can be compared.
 */
export function LoaderChapter() {
  // The trace sizes are `as const`, which keeps them the literal types 20, 48, 72 and 160 where
  // the other lists widen to number. The progress samples cover a known total, 340 of 1200 or
  // about 28 percent, and a total of null, from which no share can be worked out.
  return (
    <>
      <Specimen name="Bamboo">
        <div className="gallery-row">
          {[14, 16, 20, 28, 40, 72].map((size) => (
            <KivoLoader key={size} size={size} />
          ))}
          <KivoLoader size={40} still />
        </div>
      </Specimen>
      <Specimen name="Trace: work, done, retry">
        <div className="gallery-row">
          {([20, 48, 72, 160] as const).map((size) => (
            <KivoLoader key={size} variant="trace" size={size} />
          ))}
        </div>
        <div className="gallery-row">
          <KivoLoader variant="trace" state="done" size={72} />
          <KivoLoader variant="trace" state="done" size={72} still />
          <KivoLoader variant="trace" state="retry" size={72} />
          <KivoLoader variant="trace" state="retry" size={72} still />
        </div>
      </Specimen>
      <Specimen name="Wind">
        <div className="gallery-row">
          {[20, 48, 96].map((size) => (
            <KivoLoader key={size} variant="wind" size={size} />
          ))}
          <KivoLoader variant="wind" size={96} still />
        </div>
      </Specimen>
      <Specimen name="Progress">
        <div className="gallery-stack">
          <KivoProgress label="Reading your texts" value={340} total={1200} hint="You can go on working." />
          <KivoProgress label="Keys" value={3} total={5} className="kivo-ldr-grove--nodes" />
          <KivoProgress label="Looking for the update…" value={0} total={null} />
          <div className="gallery-row">
            {[16, 24, 48].map((size) => (
              <KivoProgressRing key={size} label="Sending" value={2} total={3} size={size} />
            ))}
          </div>
        </div>
      </Specimen>
      <Specimen name="Logo">
        <div className="gallery-row">
          <KivoLogo variant="horizontal" />
          <KivoLogo variant="vertical" />
        </div>
      </Specimen>
      <Specimen name="Busy framework controls">
        <div className="gallery-row">
          <Spin size="small" />
          <Spin />
          <Spin size="large" />
          <Button type="primary" loading>
            Save
          </Button>
          <Button loading>Test</Button>
          <Button type="primary" danger loading>
            Delete
          </Button>
          <Select loading placeholder="Pick a line" aria-label="Line" style={{ width: 180 }} />
        </div>
      </Specimen>
    </>
  )
}
