import type { ModelControl } from '../../../../lib/api/index.ts';

export interface FieldProps {
  /** With the model's own changes. */
  control: ModelControl;
  value: unknown;
  set: (value: unknown) => void;
  /** The only ones that the model allows. */
  durations?: readonly number[] | undefined;
  /** Of the pictures, in their order. */
  tags?: readonly string[] | undefined;
}
