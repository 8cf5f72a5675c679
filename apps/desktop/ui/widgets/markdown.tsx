import { projectRelativePath } from '@orvenix/common/project-paths'
import { type ComponentProps, isValidElement, memo, type ReactNode, useMemo, useState } from 'react'
import ReactMarkdown, { type Components, defaultUrlTransform, type ExtraProps } from 'react-markdown'
import gfm from 'remark-gfm'
import { useProject } from '../../data/accessors/projects.ts'
import { useUiStore } from '../state/ui-store.ts'
import { Button } from '../kit/button.tsx'
import { cn } from '../kit/cn.ts'
import { ErrorBoundary } from '../kit/feedback/error-boundary.tsx'
import { CodeBlock } from './code-block.tsx'
import { isImagePath } from '../kit/file-kinds.ts'
import { Icon } from '../kit/icon.tsx'
import { Tooltip } from '../kit/popups/tooltip.tsx'
import { linkBareFileUrls } from './link-file-urls.ts'
import { splitMarkdown } from './markdown-blocks.ts'
import { ProjectFileLink } from './project-file-link.tsx'
import { ProjectImage } from './project-image.tsx'
import './markdown.css'

const PLUGINS = [gfm, linkBareFileUrls]
const COMPONENTS: Components = { a: Link, img: Image, code: Code, pre: Preformatted, input: Task }

const GROUP_SIZE = 20

/** What agents and users write: GitHub's Markdown, with links into the open project and highlighted code. */
export const Markdown = memo(function Markdown({ text, className }: { text: string; className?: string }) {
  const { blocks, definitions } = useMemo(() => splitMarkdown(text), [text])
  const groups = Array.from({ length: Math.ceil(blocks.length / GROUP_SIZE) }, (_, group) =>
    blocks.slice(group * GROUP_SIZE, (group + 1) * GROUP_SIZE),
  )
  return (
    <div className={cn('zq-prose', className)}>
      {groups.map((group, index) => (
        <BlockGroup key={index} blocks={group} definitions={definitions} />
      ))}
    </div>
  )
})

interface BlockGroupProps {
  blocks: string[]
  definitions: string
}

/** Spares React the hundreds of blocks of a long answer that stand still while it grows. */
const BlockGroup = memo(
  function BlockGroup({ blocks, definitions }: BlockGroupProps) {
    return blocks.map((block, index) => <Block key={index} text={definitions ? `${definitions}\n\n${block}` : block} />)
  },
  (before, now) =>
    before.definitions === now.definitions &&
    before.blocks.length === now.blocks.length &&
    before.blocks.every((block, index) => block === now.blocks[index]),
)

/** Quotes and lists within each other, more than any text needs. Thousands would hold the page up or overflow its stack. */
const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){100}/m

/** The time that emphasis takes grows with the square of its marks in one paragraph. So many take a tenth of a second. */
const MOST_MARKS = 2000

/** Whether the text of a paragraph would hold the page up. The marks in code are none. */
const hasTooManyMarks = (text: string): boolean =>
  text.length > MOST_MARKS &&
  text.split(/^\s*(?:`{3,}|~{3,}).*$/m).some((part, index) => {
    if (index % 2 === 1) return false
    return part.split(/\n\s*\n/).some((paragraph) => (paragraph.match(/[*_~]+/g)?.length ?? 0) > MOST_MARKS)
  })

const Block = memo(function Block({ text }: { text: string }) {
  const asWritten = <p className="whitespace-pre-wrap">{text}</p>
  if (TOO_DEEP.test(text) || hasTooManyMarks(text)) return asWritten
  return (
    <ErrorBoundary subject={text} fallback={() => asWritten}>
      <ReactMarkdown remarkPlugins={PLUGINS} components={COMPONENTS} urlTransform={urlTransform}>
        {text}
      </ReactMarkdown>
    </ErrorBoundary>
  )
})

/** A path on Windows, whose drive would be taken for a protocol. */
const ON_DRIVE = /^[a-z]:(?:[\\/]|%5C)/i

const urlTransform = (url: string): string =>
  url.startsWith('file://') || ON_DRIVE.test(url) ? url : defaultUrlTransform(url)

/**
 * Whether an address names another place by itself. What doesn't lies beside the page, and where that is a file, "/run.sh"
 * and "//server/share" are files too.
 */
const leadsOut = (url = ''): boolean => /^(?!file:)[a-z]{2,}:/i.test(url)

/** The element's place in the parsed text is no attribute. */
function attributes<Props extends ExtraProps>(props: Props): Omit<Props, 'node'> {
  const rest = { ...props }
  delete rest.node
  return rest
}

function Link(props: ComponentProps<'a'> & ExtraProps) {
  const { href, children, ...rest } = attributes(props)
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const folder = useProject(projectId).data?.path
  const path = projectId && folder && href ? projectRelativePath(href, folder) : null
  if (projectId && folder && path) {
    return (
      <ProjectFileLink
        {...rest}
        projectId={projectId}
        href={path}
        absolutePath={`${folder.replace(/\/+$/, '')}/${path}`}
      >
        {children}
      </ProjectFileLink>
    )
  }
  // Opening a file of the computer, or of one in its network, could start a program: an agent's text may not do that.
  if (!leadsOut(href)) return <OutOfReach address={href}>{children}</OutOfReach>
  return (
    <a {...rest} href={href} target="_blank" rel="noreferrer">
      {children}
    </a>
  )
}

function Image({ src, alt, className }: ComponentProps<'img'>) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const folder = useProject(projectId).data?.path ?? null
  const path = projectId && typeof src === 'string' ? projectRelativePath(src, folder) : null
  if (path && isImagePath(path))
    return <ProjectImage projectId={projectId} path={path} alt={alt} className={className} />
  if (!leadsOut(src)) return <OutOfReach address={src}>{alt}</OutOfReach> // merely showing it would call on other computers
  return /^(?:data|blob):/i.test(src ?? '') ? (
    <img src={src} alt={alt} className={className} />
  ) : (
    <RemoteImage key={src} src={src ?? ''} alt={alt} className={className} />
  )
}

/** In the forms to which the browser brings every spelling of these addresses. */
const THIS_COMPUTER = /^(?:(?:.+\.)?localhost\.?|127(?:\.\d+){3}|0\.0\.0\.0|\[::(?:1|ffff:(?:7f\w\w|0):\w+)?\])$/

/**
 * A picture from another computer, once the user asks for it: its address alone can carry away what an agent has read. One
 * from this computer would call on its other programs.
 */
function RemoteImage({ src, alt, className }: { src: string; alt?: string; className?: string }) {
  const [isWanted, setWanted] = useState(false)
  const { protocol, hostname: host } = URL.canParse(src) ? new URL(src) : { protocol: '', hostname: '' }
  if (protocol !== 'https:' || THIS_COMPUTER.test(host)) return <OutOfReach address={src}>{alt}</OutOfReach>
  if (isWanted) return <img src={src} alt={alt} className={className} referrerPolicy="no-referrer" />
  return (
    <Tooltip text={src} className="inline">
      <Button size="sm" onClick={() => setWanted(true)}>
        <Icon name="image" width={16} height={16} aria-hidden />
        Show picture from {host}
      </Button>
    </Tooltip>
  )
}

/** Tells where a link or picture would have led. */
const OutOfReach = ({ address, children }: { address: string | undefined; children: ReactNode }) => (
  <Tooltip text={address} className="inline">
    {children}
  </Tooltip>
)

/** The box of a list of tasks. */
function Task({ checked }: ComponentProps<'input'>) {
  return <input type="checkbox" aria-label={checked ? 'Done' : 'To do'} checked={checked} disabled />
}

/** Inline code, and what a fence holds. */
function Code(props: ComponentProps<'code'> & ExtraProps) {
  const { className, children, ...rest } = attributes(props)
  const [, language] = /language-(\S+)/.exec(className ?? '') ?? []
  if (language && typeof children === 'string') return <CodeBlock lang={language} code={children.replace(/\n$/, '')} />
  return (
    <code {...rest} className={className}>
      {children}
    </code>
  )
}

/** A block with a language draws its own frame. */
function Preformatted(props: ComponentProps<'pre'> & ExtraProps) {
  const { children, ...rest } = attributes(props)
  const isCodeBlock =
    isValidElement<{ className?: string }>(children) && children.props.className?.includes('language-')
  return isCodeBlock ? children : <pre {...rest}>{children}</pre>
}
