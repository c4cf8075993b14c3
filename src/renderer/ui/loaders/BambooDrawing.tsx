/*
 * Draws the bamboo by walking the shared part list in order, so later parts paint over earlier
 * ones. The size picks the detail and the stroke width. It does not set the SVG's own width or
 * height, which are left to the host.
 */
import { loaders } from './loaders.ts'
import { loaderDetail, loaderStrokePx } from './loaderSizes.ts'

const { viewBox, group, leaf, parts } = loaders.bamboo

const PART_CLASS = {
  s1: 'kivo-ldr-p-s1',
  s2: 'kivo-ldr-p-s2',
  s3: 'kivo-ldr-p-s3',
  b1: 'kivo-ldr-p-b1',
  b2: 'kivo-ldr-p-b2',
  leafL: 'kivo-ldr-p-leafL',
  leafR: 'kivo-ldr-p-leafR',
}

/** Without a size it draws everything, for a host that sizes it by font. */
export function BambooDrawing({ size }: { size?: number }) {
  const full = size === undefined || loaderDetail('bamboo', size) === 'full'
  return (
    <svg viewBox={viewBox.join(' ')} strokeWidth={loaderStrokePx(size ?? 20)} aria-hidden focusable={false}>
      <g className="kivo-ldr-p-all">
        <g transform={group.transform}>
          {parts.map((part) => {
            const name = PART_CLASS[part.id]
            // The placement stays on the outer group because a CSS transform on the named inner
            // group would override a transform attribute there.
            if (part.kind === 'leaf')
              return (
                <g key={part.id} transform={part.place}>
                  <g className={name}>
                    {leaf.map((d) => (
                      <path key={d} className="kivo-ldr-ns" d={d} />
                    ))}
                  </g>
                </g>
              )
            if (part.kind === 'stem') return <path key={part.id} className={`kivo-ldr-ns ${name}`} d={part.d} />
            // Below 28 this yields false, which React renders as nothing.
            return full && <path key={part.id} className={`kivo-ldr-ns ${name} kivo-ldr-p-band`} d={part.d} />
          })}
        </g>
      </g>
    </svg>
  )
}
