/*
 * Copies the pages each message asks for and posts the result back; an unexpected rejection is
 * reported as an error of the worker, not sent as an answer.
 */
import { copyPages, type CopyRequest } from './copyPages.ts'

addEventListener('message', ({ data }: MessageEvent<CopyRequest>) => {
  copyPages(data).then((result) => postMessage(result), reportError)
})
