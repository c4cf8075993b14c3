import { browserCodec, prepareImage } from './prepareImage.ts'

addEventListener('message', ({ data: file }: MessageEvent<File>) => {
  prepareImage(file, browserCodec).then(
    (image) => postMessage({ image }, { transfer: [image.bytes.buffer] }),
    (error: Error) => postMessage({ refusal: error.message }),
  )
})
