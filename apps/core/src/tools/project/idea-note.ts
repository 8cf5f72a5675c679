import { ProjectManifest } from '@orvenix/model/projects'
import * as z from 'zod'
import { defineTool } from '../tool.ts'

const { requestedBuild } = ProjectManifest.shape.ideaDraft.unwrap().shape

export const ideaNote = defineTool({
  name: 'idea_note',
  toolset: 'project',
  title: 'Note what to build',
  description:
    'Asks the user to make a project of this idea, in a dialog after your answer. Call it only when they want it built now, not while planning.',
  args: z.object({ requestedBuild: requestedBuild.unwrap().describe("In the user's own words.") }),
  answer: z.object({}),
  summary: ({ requestedBuild: wish }) => `Ask whether this is to be built: ${wish}`,
  forAgents: () => 'The user is asked after your answer.',
  inIdeas: true,
  async run(wish, { project, projects }) {
    await projects.update(project, ({ ideaDraft }) => {
      if (!ideaDraft) throw new Error('This is no idea draft, but a project already.')
      return { ideaDraft: { ...ideaDraft, ...wish } }
    })
    return {}
  },
})
