/*
 * Renders a single page that shows the interface components side by side in their variants, sizes
 * and states. Kit puts the groups together, and the groups are largely fixed markup: only Fields,
 * Switches and Panel hold state, for the controls that need their value handed back to them. No
 * editor is involved, so the menu items and dialog buttons change no project. Kit also mounts the
 * tooltip provider and the toaster once for the whole page, and the groups rely on both.
 */
import { Copy, Folder, Search, Trash2, Type } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { toast } from 'sonner';
import { Alert, AlertDescription, AlertTitle } from '../src/ui/alert.tsx';
import { Button, type ButtonProps } from '../src/ui/button.tsx';
import { Checkbox } from '../src/ui/checkbox.tsx';
import { ColorPicker } from '../src/ui/color-picker.tsx';
import {
  ContextMenu,
  ContextMenuCheckboxItem,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
} from '../src/ui/context-menu.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '../src/ui/dialog.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../src/ui/dropdown-menu.tsx';
import {
  FmMirrorIcon,
  FmRippleIcon,
  FmShapesIcon,
  FmSquarePlusIcon,
  FmTextHeightIcon,
  FmTextWidthIcon,
  FmVideoIcon,
} from '../src/ui/icons.tsx';
import { Input, Textarea } from '../src/ui/input.tsx';
import { Label } from '../src/ui/label.tsx';
import { NumberField } from '../src/ui/number-field.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '../src/ui/popover.tsx';
import { Progress } from '../src/ui/progress.tsx';
import { ScrollArea } from '../src/ui/scroll-area.tsx';
import {
  Section,
  SectionContent,
  SectionField,
  SectionFields,
  SectionHeader,
  SectionTitle,
} from '../src/ui/section.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../src/ui/select.tsx';
import { SelectableItem } from '../src/ui/selectable/selectable-item.tsx';
import { SelectableSurface } from '../src/ui/selectable/selectable-surface.tsx';
import { Separator } from '../src/ui/separator.tsx';
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from '../src/ui/sheet.tsx';
import { Slider } from '../src/ui/slider.tsx';
import { Spinner } from '../src/ui/spinner.tsx';
import {
  SplitButton,
  SplitButtonLeft,
  SplitButtonRight,
  SplitButtonSeparator,
} from '../src/ui/split-button.tsx';
import { Switch } from '../src/ui/switch.tsx';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../src/ui/tabs.tsx';
import { ThemeToggle } from '../src/ui/theme.tsx';
import { Toaster } from '../src/ui/toaster.tsx';
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from '../src/ui/tooltip.tsx';
import '../src/ui/styles.css';

/**
 * The title serves twice, as the visible heading and as the accessible name of the section, so two
 * groups should not share one. Children sit in a wrapping flex row and keep their own width;
 * content that has to fill the group, such as the grid in Fields, must ask for `w-full` itself.
 */
const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-3 rounded-lg border bg-panel p-4" aria-label={title}>
    <h2 className="font-semibold text-muted-foreground text-xs">{title}</h2>
    <div className="flex flex-wrap items-center gap-3">{children}</div>
  </section>
);

/**
 * Typing the list by ButtonProps makes a misspelt or removed variant a compile error; NonNullable
 * takes away the `undefined` of the optional prop. The check works one way only: a variant newly
 * added to the button is not reported as absent here and has to be added by hand.
 */
const VARIANTS: NonNullable<ButtonProps['variant']>[] = [
  'default',
  'background',
  'destructive',
  'destructive-foreground',
  'caution',
  'outline',
  'secondary',
  'text',
  'ghost',
  'link',
];

/**
 * The name 'default' occurs both as a variant and as a size. The keys do not clash, because React
 * compares keys within one mapped array and these are two. The sizes need `as const`, or they
 * would widen to `string` and no longer fit the `size` prop. Buttons that hold nothing but an icon
 * get an `aria-label`, since they have no text to be named by.
 */
const Buttons = () => (
  <Group title="Button">
    {VARIANTS.map((variant) => (
      <Button key={variant} variant={variant}>
        {variant}
      </Button>
    ))}
    {(['sm', 'default', 'lg'] as const).map((size) => (
      <Button key={size} size={size} variant="outline">
        <Copy /> {size}
      </Button>
    ))}
    <Button variant="ghost" size="icon" aria-label="지우기">
      <Trash2 />
    </Button>
    <Button disabled>쓸 수 없음</Button>
    <SplitButton>
      <SplitButtonLeft>장면 1</SplitButtonLeft>
      <SplitButtonSeparator />
      <SplitButtonRight onClick={() => toast('장면 목록')} aria-label="장면 목록">
        <Folder />
      </SplitButtonRight>
    </SplitButton>
    <ThemeToggle />
  </Group>
);

/**
 * Mixes two ways of feeding an input. Those with `defaultValue` keep their own text and are never
 * read here, while the clearable one is controlled: typing and clearing both write `search`, and
 * the new text comes back through `value`. Dropping either handler would leave that way of
 * changing the text without effect.
 */
function Fields() {
  // Clearing sets the empty string and not `undefined`, because React treats an input whose value
  // becomes `undefined` as uncontrolled.
  const [search, setSearch] = useState('여행');
  // Whether the password can be read is decided here, not in the input: it asks for a change
  // through `onShowPasswordChange` and is given the answer as `showPassword`. It starts hidden.
  const [isShown, setIsShown] = useState(false);
  return (
    <Group title="Input">
      <div className="grid w-full grid-cols-3 gap-3">
        <Input placeholder="검색…" aria-label="검색" />
        <Input
          value={search}
          aria-label="지울 수 있음"
          showClearIcon
          onClear={() => setSearch('')}
          onChange={(event) => setSearch(event.target.value)}
        />
        <Input
          type="password"
          aria-label="비밀번호"
          defaultValue="secret"
          showPassword={isShown}
          onShowPasswordChange={setIsShown}
        />
        <Input size="xs" defaultValue="xs" aria-label="xs" />
        <Input size="sm" variant="outline" defaultValue="sm outline" aria-label="sm" />
        <Input size="lg" variant="destructive" placeholder="DELETE" aria-label="lg" />
        <Input aria-invalid defaultValue="틀린 값" aria-label="틀린 값" />
        <Input disabled defaultValue="쓸 수 없음" aria-label="쓸 수 없음" />
        <Textarea placeholder="여러 줄" aria-label="여러 줄" />
      </div>
    </Group>
  );
}

/**
 * The slider and the progress bar share one number, so moving the first shows the second at other
 * values. The "indeterminate" checkbox has a fixed `checked` and no handler, so this page never
 * gives it another state. Labels find their controls by id, which is why 'off' and 'on' must stay
 * unique in the whole document. The default '30' of the select has to equal one of the item
 * values, which are strings.
 */
function Switches() {
  // The setter is passed straight to `onValueChange`, which works because the slider deals in a
  // single number and not in a list of thumb positions.
  const [volume, setVolume] = useState(40);
  return (
    <Group title="Checkbox, Switch, Select, Slider, Progress">
      <Checkbox aria-label="끔" />
      <Checkbox aria-label="켬" defaultChecked />
      <Checkbox aria-label="일부" checked="indeterminate" />
      <Checkbox id="off" disabled />
      <Label htmlFor="off">쓸 수 없음</Label>
      <Switch aria-label="끔" />
      <Switch id="on" defaultChecked />
      <Label htmlFor="on">스냅</Label>
      <Select defaultValue="30">
        <SelectTrigger aria-label="프레임" className="w-28">
          <SelectValue placeholder="프레임" />
        </SelectTrigger>
        <SelectContent>
          {['24', '25', '30', '60', '120'].map((fps) => (
            <SelectItem key={fps} value={fps}>
              {fps} fps
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      <Slider className="w-40" aria-label="음량" value={volume} onValueChange={setVolume} />
      <Progress className="w-40" value={volume} aria-label="진행" />
      <Spinner />
    </Group>
  );
}

/**
 * Shows the parts that open on top of the page. With `asChild` a trigger hands its behaviour to
 * the button inside it; without it there would be a button nested in a button, which HTML does not
 * allow. The toast raised from the dialog lasts 60,000 ms, one minute, which leaves time to look
 * at it together with the open dialog. The checkbox items have a fixed `checked` and no handler,
 * so choosing them changes nothing here.
 */
const Floating = () => (
  <Group title="Dialog, Sheet, Popover, menus">
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="outline">대화 상자</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>프로젝트 이름 변경</DialogTitle>
          <DialogDescription>새 이름은 바로 저장돼요.</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Input defaultValue="여행" aria-label="새 이름" />
          <ColorPicker />
          <Alert variant="destructive">
            <AlertTitle>주의</AlertTitle>
            <AlertDescription>되돌릴 수 없어요.</AlertDescription>
          </Alert>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={() => toast.success('저장했어요', { duration: 60_000 })}>
            알림
          </Button>
          <Button>변경</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
    <Sheet>
      <SheetTrigger asChild>
        <Button variant="outline">옆 판</Button>
      </SheetTrigger>
      <SheetContent>
        <SheetHeader>
          <SheetTitle>장면</SheetTitle>
          <SheetDescription>장면을 골라 주세요.</SheetDescription>
        </SheetHeader>
        <Button variant="outline">장면 1</Button>
      </SheetContent>
    </Sheet>
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="outline">풍선</Button>
      </PopoverTrigger>
      <PopoverContent>작은 설정이 여기 있어요.</PopoverContent>
    </Popover>
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline">메뉴</Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent>
        <DropdownMenuItem icon={<Copy />}>복제</DropdownMenuItem>
        <DropdownMenuItem>이름 변경</DropdownMenuItem>
        <DropdownMenuItem asChild>
          <a href="#info">정보</a>
        </DropdownMenuItem>
        <DropdownMenuItem disabled>쓸 수 없음</DropdownMenuItem>
        <DropdownMenuItem variant="destructive">삭제</DropdownMenuItem>
        <DropdownMenuCheckboxItem checked>이름순</DropdownMenuCheckboxItem>
      </DropdownMenuContent>
    </DropdownMenu>
    <ContextMenu>
      <ContextMenuTrigger className="rounded-md border border-dashed px-6 py-2 text-muted-foreground text-sm">
        오른쪽 단추
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem icon={<Copy />} textRight="CTRL C">
          복사
        </ContextMenuItem>
        <ContextMenuItem inset>
          붙여넣기 <ContextMenuShortcut>Ctrl+V</ContextMenuShortcut>
        </ContextMenuItem>
        <ContextMenuCheckboxItem checked>스냅</ContextMenuCheckboxItem>
        <ContextMenuSub>
          <ContextMenuSubTrigger inset>속도</ContextMenuSubTrigger>
          <ContextMenuSubContent>
            <ContextMenuItem>2배</ContextMenuItem>
          </ContextMenuSubContent>
        </ContextMenuSub>
        <ContextMenuSeparator />
        <ContextMenuItem variant="destructive" icon={<Trash2 />}>
          삭제
        </ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  </Group>
);

/**
 * Here `as const` keeps the literal names, which the `variant` prop of the tooltip needs. Unlike
 * VARIANTS the list has no type of its own, so a wrong name is reported where Tooltips passes it
 * on, not at this line.
 */
const TOOLTIPS = [
  'default',
  'destructive',
  'outline',
  'important',
  'promotions',
  'personal',
  'updates',
  'forums',
  'sidebar',
] as const;

/**
 * Has to be rendered below the provider in Kit, which also sets the opening delay of 200 ms. Text,
 * side and offset are the same for all of them, so any difference seen between two tooltips comes
 * from the variant.
 */
const Tooltips = () => (
  <Group title="Tooltip">
    {TOOLTIPS.map((variant) => (
      <Tooltip key={variant}>
        <TooltipTrigger asChild>
          <Button variant="outline" size="sm">
            {variant}
          </Button>
        </TooltipTrigger>
        <TooltipContent variant={variant} side="right" sideOffset={8}>
          도움말
        </TooltipContent>
      </Tooltip>
    ))}
  </Group>
);

/**
 * Puts the controls together as a narrow properties panel, 18rem wide, to show them where space is
 * short. The three sections differ on purpose of display: one is collapsible and has a
 * `sectionKey`, one is collapsible and starts closed, and one cannot collapse and carries a switch
 * in its header instead of content. The rotation field uses the full set of handlers: typing
 * stores the text as it is, scrubbing stores a number turned into text, and a reset stores '0'.
 */
function Panel() {
  // Held as text, so the test for the default compares strings: '0' counts as the default, but
  // '0.0' or an empty field does not. `onScrub` gives a number and therefore goes through
  // `String`, for example 46 becomes '46'.
  const [rotation, setRotation] = useState('45');
  // Text again and not a number, so that a half-typed value survives: '1.' turned into a number
  // and back would lose its point while the person is still typing.
  const [speed, setSpeed] = useState('1.5');
  // Hex digits without a leading '#'. Whatever the picker reports is stored unchanged and becomes
  // its next value, so the picker alone decides the format.
  const [color, setColor] = useState('FF800080');
  return (
    <div className="w-72 overflow-hidden rounded-lg border bg-panel">
      <Tabs variant="underline" defaultValue="text">
        <TabsList>
          <TabsTrigger value="text">
            <Type /> 텍스트
          </TabsTrigger>
          <TabsTrigger value="mask">
            <FmShapesIcon size={16} /> 마스크
          </TabsTrigger>
        </TabsList>
        <TabsContent value="text" className="px-0">
          <Section collapsible sectionKey="demo:transform">
            <SectionHeader>
              <SectionTitle>변형</SectionTitle>
            </SectionHeader>
            <SectionContent>
              <SectionFields>
                <SectionField label="회전">
                  <NumberField
                    icon={<FmTextWidthIcon size={14} />}
                    suffix="°"
                    value={rotation}
                    onChange={(event) => setRotation(event.target.value)}
                    onScrub={(value) => setRotation(String(value))}
                    onReset={() => setRotation('0')}
                    isDefault={rotation === '0'}
                  />
                </SectionField>
                <SectionField label="속도">
                  <NumberField suffix="x" value={speed} onChange={(event) => setSpeed(event.target.value)} />
                </SectionField>
                <SectionField label="색상">
                  <ColorPicker value={color} onChange={setColor} />
                </SectionField>
                <SectionField label="글꼴">
                  <Select defaultValue="p">
                    <SelectTrigger>
                      <SelectValue />
                    </SelectTrigger>
                    <SelectContent>
                      <SelectItem value="p">Pretendard</SelectItem>
                    </SelectContent>
                  </Select>
                </SectionField>
              </SectionFields>
            </SectionContent>
          </Section>
          <Section collapsible defaultOpen={false}>
            <SectionHeader>
              <SectionTitle>그림자</SectionTitle>
            </SectionHeader>
            <SectionContent>닫힌 내용</SectionContent>
          </Section>
          <Section showBottomBorder={false}>
            <SectionHeader trailing={<Switch aria-label="테두리" />}>
              <SectionTitle>테두리</SectionTitle>
            </SectionHeader>
          </Section>
        </TabsContent>
        <TabsContent value="mask">마스크가 없어요.</TabsContent>
      </Tabs>
    </div>
  );
}

/**
 * The separator divides two sets: before it the icons have their default size, after it a size is
 * given. The `Fm` icons take it as a `size` prop in pixels, while the lucide icon is sized by a
 * class, where `size-4` means 1rem. The mirror icon is the only one placed on a white ground.
 */
const Icons = () => (
  <Group title="Icons">
    <FmVideoIcon />
    <FmTextWidthIcon />
    <FmTextHeightIcon />
    <FmShapesIcon />
    <span className="rounded-md bg-white p-1">
      <FmMirrorIcon />
    </span>
    <FmSquarePlusIcon />
    <FmRippleIcon />
    <Separator orientation="vertical" className="h-8" />
    <FmShapesIcon size={16} />
    <FmTextWidthIcon size={14} />
    <FmTextHeightIcon size={14} />
    <Search className="size-4" />
  </Group>
);

/**
 * Each name is at once the id for selecting, the React key and the visible text, so a name must
 * not occur twice.
 */
const CLIPS = ['바다.mp4', '산.mp4', '강.png', '바람.mp3', '도시.mp4', '밤.png'];

/**
 * `orderedIds` has to hold the same ids in the same order as the items drawn inside the surface.
 * Both come from CLIPS, so adding or moving a name keeps them in step. Six names in three columns
 * make two rows.
 */
const List = () => (
  <Group title="Selectable list">
    <ScrollArea className="w-full">
      <SelectableSurface orderedIds={CLIPS} className="grid grid-cols-3 gap-4 p-4">
        {CLIPS.map((clip) => (
          <SelectableItem key={clip} id={clip} className="border p-3 text-sm">
            {clip}
          </SelectableItem>
        ))}
      </SelectableSurface>
    </ScrollArea>
  </Group>
);

/**
 * `min-w-0` lets the left column become narrower than its content; without it a wide group would
 * push Panel out of the row. `items-start` keeps Panel at its own height instead of stretching it
 * to that of the column. The tabs at the end have no content parts, since they only show the bar
 * in its default look with one tab disabled.
 */
const Kit = () => (
  <TooltipProvider delayDuration={200}>
    <main className="mx-auto flex max-w-6xl items-start gap-4 p-4">
      <div className="flex min-w-0 flex-1 flex-col gap-4">
        <Buttons />
        <Fields />
        <Switches />
        <Floating />
        <Tooltips />
        <Icons />
        <List />
        <Tabs defaultValue="a">
          <TabsList>
            <TabsTrigger value="a">전체</TabsTrigger>
            <TabsTrigger value="b">효과</TabsTrigger>
            <TabsTrigger value="c" disabled>
              전환
            </TabsTrigger>
          </TabsList>
        </Tabs>
      </div>
      <Panel />
    </main>
    <Toaster />
  </TooltipProvider>
);

const root = document.getElementById('root');
// On a page without this element nothing is rendered and no error is raised.
if (root) createRoot(root).render(<Kit />);
