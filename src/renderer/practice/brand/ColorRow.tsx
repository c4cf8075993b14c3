/*
 * Offers the brand colour as swatches and as a code field, and says whether white text can be read
 * on it. It keeps no state of its own: both inputs read and write the same `BrandColor`, so
 * picking a swatch also rewrites the code. A pick is sent at once, while typing waits for the
 * saver's delay.
 */
import './brand.css'
import { Input } from 'antd'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { BRAND_SWATCHES } from '#shared/practice/brand.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { AlertCircleIcon, CheckIcon } from '#ui/icons/icons.ts'

import type { BrandColor } from './useBrandColor.ts'

/**
 * `readable` judges the typed code, but `shown` is the colour the saver holds. The warning can
 * therefore stand beside a swatch that is still ticked.
 */
export function ColorRow({ color }: { color: BrandColor }) {
  return (
    <CardBody>
      <div className="kivo-brand__colors">
        <div className="kivo-brand__swatches" role="radiogroup" aria-label="Brand colour">
          {BRAND_SWATCHES.map((swatch) => (
            <label key={swatch} className="kivo-brand__swatch" style={{ background: swatch }}>
              <input
                type="radio"
                name="brand colour"
                aria-label={swatch}
                checked={swatch === color.shown}
                onChange={() => color.pick(swatch)}
                // The chosen one fires no change, but is sent again after a failure.
                onClick={() => color.error && color.pick(swatch)}
              />
              {swatch === color.shown && <CheckIcon size={14} />}
            </label>
          ))}
        </div>
        <Input
          className="kivo-brand__code"
          aria-label="Brand colour code"
          prefix="#"
          spellCheck={false}
          value={color.digits}
          onChange={({ target }) => color.type(target.value)}
        />
      </div>
      {color.readable ? (
        <Hint icon={<CheckIcon size={14} />}>Easy to read with white text</Hint>
      ) : (
        <ErrorLine>
          <AlertCircleIcon size={14} /> Too light for white text. Choose a darker colour.
        </ErrorLine>
      )}
      <ErrorLine>{color.error}</ErrorLine>
    </CardBody>
  )
}
