import { type ReactNode, useId } from 'react';

/** The editor's own pictures, for what the icon set lacks. They take the colour of the text around them. */

interface IconProps {
  className?: string;
  /** Height in pixels. */
  size?: number;
}

interface StrokedIconProps extends IconProps {
  strokeWidth?: number;
}

interface PictureProps extends StrokedIconProps {
  title: string;
  /** Width and height of the drawing. */
  box: readonly [width: number, height: number];
  width?: number;
  isDecorative?: boolean;
  hasRoundEnds?: boolean;
  hasRoundCorners?: boolean;
  children: ReactNode;
}

const Picture = ({
  title,
  box,
  size = 32,
  width = size,
  strokeWidth = 1.5,
  isDecorative = false,
  hasRoundEnds = false,
  hasRoundCorners = false,
  className,
  children,
}: PictureProps) => (
  <svg
    width={width}
    height={size}
    viewBox={`0 0 ${box.join(' ')}`}
    fill="none"
    stroke="currentColor"
    strokeWidth={strokeWidth}
    strokeLinecap={hasRoundEnds ? 'round' : 'butt'}
    strokeLinejoin={hasRoundCorners ? 'round' : 'miter'}
    className={className}
    {...(isDecorative ? { 'aria-hidden': true } : { role: 'img' })}
  >
    <title>{title}</title>
    {children}
  </svg>
);

export const FmVideoIcon = (props: IconProps) => (
  <Picture {...props} title="Video" box={[29, 24]} hasRoundEnds>
    <rect x="1.5" y="4" width="17.5" height="16" rx="3.5" />
    <path d="M19 10.2L26 6.3Q27.5 5.5 27.5 7.2V16.8Q27.5 18.5 26 17.7L19 13.8" />
  </Picture>
);

export const FmTextWidthIcon = ({ size = 32, ...props }: IconProps) => (
  <Picture
    {...props}
    title="Text width"
    box={[17, 24]}
    size={size}
    width={Math.round((17 * size) / 24)}
    hasRoundEnds
    hasRoundCorners
  >
    <path d="M2.5 5V2.5H14.5V5M8.5 2.5V14" />
    <path d="M1.5 19.5H15.5M4 17L1.5 19.5L4 22M13 17L15.5 19.5L13 22" />
  </Picture>
);

export const FmTextHeightIcon = ({ size = 32, ...props }: IconProps) => (
  <Picture
    {...props}
    title="Text height"
    box={[20, 23]}
    size={size}
    width={Math.round((20 * size) / 23)}
    hasRoundEnds
    hasRoundCorners
  >
    <path d="M1.5 5V2.5H11.5V5M6.5 2.5V20.5M4.5 20.5H8.5" />
    <path d="M16.5 2.5V20.5M14 5L16.5 2.5L19 5M14 18L16.5 20.5L19 18" />
  </Picture>
);

export function FmShapesIcon(props: StrokedIconProps) {
  const id = useId();
  return (
    <Picture {...props} title="Shapes" box={[24, 24]} isDecorative>
      <mask id={id}>
        <path d="M0 0H24V24H0Z" fill="#fff" stroke="none" />
        <path d="M10 10H22V22H10Z" fill="#000" stroke="none" />
      </mask>
      <circle cx="8.5" cy="8.5" r="6.5" mask={`url(#${id})`} />
      <rect x="10" y="10" width="12" height="12" rx="1.5" />
    </Picture>
  );
}

/** Black in every look: its button needs a light ground. */
export const FmMirrorIcon = (props: IconProps) => (
  <Picture {...props} title="Mirror" box={[24, 24]} isDecorative hasRoundEnds hasRoundCorners>
    <circle cx="12" cy="12" r="9" stroke="#000" />
    <path d="M12 3A9 9 0 0 1 12 21Z" stroke="#000" fill="#000" />
  </Picture>
);

export const FmSquarePlusIcon = (props: StrokedIconProps) => (
  <Picture {...props} title="Square Plus" box={[24, 24]} isDecorative>
    <path d="M21 12V6Q21 3 18 3H6Q3 3 3 6V18Q3 21 6 21H12" />
    <path
      d="M18.25 14.5H19.75V17.75H23V19.25H19.75V22.5H18.25V19.25H15V17.75H18.25Z"
      fill="currentColor"
      stroke="none"
    />
  </Picture>
);

export const FmRippleIcon = ({ size = 24, ...props }: StrokedIconProps) => (
  <Picture {...props} title="Ripple" size={size} box={[24, 24]} isDecorative hasRoundEnds hasRoundCorners>
    <path d="M2.5 12H21.5M6 8.5L2.5 12L6 15.5M18 8.5L21.5 12L18 15.5M12 4V20" />
  </Picture>
);
