import type { ProjectDetail } from '@orvenix/model/projects'

/** Changes whenever the file does; empty when there is none. */
export function fileVersion(files: ProjectDetail['files'], path: string): string {
  const file = files.find((candidate) => candidate.path === path)
  return file ? `${path} ${file.mtime} ${file.size}` : ''
}
