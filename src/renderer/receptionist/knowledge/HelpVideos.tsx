/*
 * Lists the videos of the website chat and lets an editor add, change, remove or open them. Every
 * list that is saved goes through helpVideosPatch first, whether it comes from useListEdits or
 * from the dialog by way of store. The modal is mounted only while a video is being edited, so its
 * draft starts afresh each time, and store returns failures to it as field errors.
 */
import type { HelpVideo } from '#shared/practice/receptionist.ts'

import { helpVideosPatch, MAX_HELP_VIDEOS, tidyVideo, videoHost, type VideoDraft } from './helpVideos.ts'
import { savedFieldErrors, type FieldErrors } from './knowledgeErrors.ts'
import { KnowledgeList } from './KnowledgeList.tsx'
import type { SaveOutcome } from './useKnowledge.ts'
import { useListEdits } from './useListEdits.ts'
import { VideoModal } from './VideoModal.tsx'

interface HelpVideosProps {
  list: readonly HelpVideo[]
  canEdit: boolean
  save: (list: HelpVideo[]) => Promise<boolean>
  saveQuiet: (list: HelpVideo[]) => Promise<SaveOutcome>
}

/** Videos that the website chat can offer. */
export function HelpVideos({ list, canEdit, save, saveQuiet }: HelpVideosProps) {
  const edits = useListEdits({ list, save: (videos) => save(helpVideosPatch(videos)) })

  async function store(draft: VideoDraft): Promise<FieldErrors | null> {
    // Read before the save is awaited, so that a refusal is matched with the place the video had
    // in the list that was sent.
    const position = edits.position()
    const outcome = await saveQuiet(helpVideosPatch(edits.withEdited(tidyVideo(edits.edited, draft))))
    // An error that can't be tied to a field falls back to the general message. Returning null is
    // what tells the modal that the video was saved.
    if (!outcome.ok) return savedFieldErrors(outcome.error, position) ?? { fields: {}, other: outcome.message }
    edits.done()
    return null
  }

  return (
    <>
      <KnowledgeList
        title="Help videos"
        sub="Website chat can offer one of these when a visitor asks how to do something. Your phone AI won’t read links."
        empty={canEdit ? 'None yet. Add a video people can watch instead of waiting for a reply.' : 'None yet.'}
        addLabel="Add a video"
        max={MAX_HELP_VIDEOS}
        {...{ list, canEdit, edits }}
        nameOf={({ title }) => title}
        draw={({ url, about }) => (
          <>
            <p>{videoHost(url)}</p>
            {about.trim() && <p>{about}</p>}
          </>
        )}
        menuOf={({ url }) => ({
          label: 'Open link',
          // The catch keeps a link that can't be opened from becoming an unhandled rejection.
          onSelect: () => void window.kivo.links.open(url).catch(() => {}),
        })}
        onChange={edits.edit}
        onRemove={(index) => void edits.remove(index)}
      />
      {edits.isOpen && <VideoModal value={edits.edited} onCancel={() => edits.edit(null)} onSave={store} />}
    </>
  )
}
