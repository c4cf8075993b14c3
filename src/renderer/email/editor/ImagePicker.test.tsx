/*
 * Plays a library whose first read fails and then uploads an image, to check that the uploaded
 * image alone isn't shown as if it were everything there is. The real library hook feeds the
 * picker, while the bridge behind it is played, so the failed read, the upload and the second read
 * run through the components' own code.
 */
import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { EmailImage } from '#shared/email/emailImages.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { useImageLibrary } from './imageLibrary.ts'
import { ImagePicker } from './ImagePicker.tsx'

afterEach(() => void vi.unstubAllGlobals())

function Picker() {
  const { load } = useImageLibrary(true)
  return <ImagePicker current="" library={load} canManage onClose={() => {}} />
}

test('an upload doesn’t pass for the whole library when that couldn’t be read', async () => {
  // Holds just the two fields that the picker reads, hence the cast.
  const image = (hash: string) => ({ hash, url: `data:${hash}` }) as EmailImage
  const list = vi.fn<KivoBridge['emailImages']['list']>(() => Promise.reject(new Error('offline')))
  playKivo({ emailImages: { list, upload: async () => ({ image: image('new') }) as never } })
  render(
    <KivoThemeProvider>
      <Picker />
    </KivoThemeProvider>,
  )
  await screen.findByRole('button', { name: 'Load again' })
  // Replaces the rejecting answer once the failure has been seen, so the read that follows the
  // upload succeeds with both images.
  list.mockResolvedValue([image('new'), image('old')])
  await userEvent.click(screen.getByRole('button', { name: 'Upload image' }))
  // A file input has no role to query by. If it were missing, the upload would be skipped and the
  // wait for the second image would fail the test.
  const chooser = document.querySelector<HTMLInputElement>('input[type=file]')
  if (chooser) await userEvent.upload(chooser, new File(['x'], 'door.png', { type: 'image/png' }))
  // The upload gives one image, so a second one proves that the library was read again.
  await screen.findByRole('button', { name: 'Image 2' })
  expect(screen.getByRole('button', { name: 'Image 1' }).getAttribute('aria-pressed')).toBe('true')
})
