#pragma once

#include "sgl/sglMatrix.h"

#include <vector>

class CLitIKSystem;
class CLitKineLink;

/// Moves the free coordinates of a mechanism until the goals are reached as well as the joints
/// allow: damped least squares over all of them at once, started from the present pose.
///
/// Turns are counted as arcs on a circle of the mechanism's size, so that all unknowns are lengths.
class LitIKSolver {
public:
    explicit LitIKSolver(CLitIKSystem& system);

    bool Solve();
    /// Places the links without changing their coordinates.
    void PlaceOnWay(double part);

private:
    struct Range {
        bool Limits() const { return m_fMin <= m_fMax; }
        double Hold(double value) const;
        /// The angle, whole turns more or less, that lies in the range or nearest to it.
        double CountTurns(double angle) const;

        double m_fMin = 1;
        double m_fMax = 0;
    };
    struct Pose {
        sglVec3d m_shift;
        sglMatrixd m_turn;
        double m_fAngle;
    };
    struct Joint {
        // What positive angles turn about: in left-handed axes, the opposite of the axis.
        sglVec3d GetTurnAxis(int axis) const;

        CLitKineLink* m_pLink;
        // -1 for the mechanism's base.
        int m_nParent = -1;
        // Of the base, fixed to it; columns. Left-handed in a mirrored group.
        sglMatrixd m_axes;
        // Of the link at rest, columns. As left- or right-handed as those of the base.
        sglMatrixd m_linkAxes;
        sglVec3d m_pivot;
        int m_nRotations = 0;
        // Values at rest, and what they may become.
        double m_restValues[6];
        Range m_ranges[6];
        Pose m_pose;
        // From the pose of rest to the present one.
        sglMatrixd m_moved;
    };
    struct Goal {
        int m_nJoint;
        sglVec3d m_point;
        sglVec3d m_target;
        bool m_bTurned;
        sglMatrixd m_turn;
    };
    struct Coordinate {
        int m_nJoint;
        int m_nFreedom;
    };

    void AddJoint(CLitKineLink& link, int parent);
    void ReadValues(Joint& joint);
    void AddGoal(int joint, const sglMatrixf& start, const sglMatrixf& target, bool turned);
    void MeasureSize();
    void Place();
    std::vector<double> GetErrors() const;
    std::vector<double> GetDerivatives(std::size_t rows) const;
    bool IsStopped(const Coordinate& coordinate, double direction) const;
    void Move(const std::vector<double>& step);
    void HoldTurn(Joint& joint) const;
    void PlaceLinks() const;

    CLitIKSystem& m_system;
    std::vector<Joint> m_joints;
    std::vector<Goal> m_goals;
    std::vector<Coordinate> m_free;
    double m_fSize = 1;
};
