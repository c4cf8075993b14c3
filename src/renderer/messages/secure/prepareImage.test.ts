/*
 * Checks prepareImage with a fake codec, so no real picture is decoded: one test follows the
 * attempts down to a size that fits, the other goes through the refusals and their texts.
 */
import { expect, test, vi } from 'vitest'

import { prepareImage, type ImageCodec } from './prepareImage.ts'

const MB = 1024 * 1024
/**
 * Overrides the reported size, so a 50 MB file costs no memory.
 */
const sized = <T extends Blob>(blob: T, size: number) => Object.defineProperty(blob, 'size', { value: size })
const picked = (name: string, type = '', size = MB) => sized(new File([], name, { type }), size)

/** Each attempt encodes to the next of these sizes. */
function codecGiving(...sizes: number[]) {
  const close = vi.fn<() => void>()
  const codec: ImageCodec<object> = {
    decode: async ({ name }) =>
      name.startsWith('broken') ? Promise.reject(new Error()) : { width: 12_000, height: 9, close },
    // Once the listed sizes run out, each attempt gives 11 MB, which is over the limit. That is
    // how "never fits.jpg" fails every quality.
    encode: async () => sized(new Blob(), sizes.shift() ?? 11 * MB),
  }
  return { codec, close }
}

test('a PNG that stays too large goes as the first JPEG that fits, under a safe name', async () => {
  // The sizes answer PNG, JPEG at 0.85 and JPEG at 0.7 in turn, and exactly 10 MB still passes.
  // The 12,000 by 9 picture shrinks by four to 3000 by 2.
  const { codec, close } = codecGiving(11 * MB, 11 * MB, 10 * MB)
  const image = await prepareImage(picked('C:\\Scans\\..My: photo.final.PNG', '', 30 * MB), codec)
  expect(image).toMatchObject({ mime: 'image/jpeg', width: 3000, height: 2, name: 'My photo.final.jpg' })
  expect(close).toHaveBeenCalledOnce()
})

test.each([
  { file: picked('x.jpg', 'image/gif'), says: 'Choose a JPEG, PNG or HEIC photo.' },
  { file: picked('broken.jpg', 'image/jpeg', 50 * MB + 1), says: 'This photo is too large.' },
  { file: picked('never fits.jpg'), says: 'This photo is too large.' },
  { file: picked('broken.HEIC'), says: 'HEIC photos can’t be opened here.' },
  { file: picked('broken.jpeg'), says: 'This photo couldn’t be opened.' },
])('$file.name is refused: $says', async ({ file, says }) => {
  await expect(prepareImage(file, codecGiving().codec)).rejects.toThrow(says)
})
