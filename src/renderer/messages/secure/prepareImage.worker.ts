/*
 * Prepares a photo off the main thread: each posted File is answered with either an image or a
 * refusal text.
 */
import { browserCodec, prepareImage } from './prepareImage.ts'

addEventListener('message', ({ data: file }: MessageEvent<File>) => {
  prepareImage(file, browserCodec).then(
    (image) => postMessage({ image }),
    (error: Error) => postMessage({ refusal: error.message }),
  )
})
